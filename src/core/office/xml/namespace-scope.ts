// Which namespace a prefix means at some place in an XML text. Elements that
// declare nothing share the scope around them.

import { declarations, xmlNamespace } from "./xml-tree";

export type Scope = {
  namespaces: Map<string, string>; // by prefix; "" is the default namespace
  outer: Scope | undefined;
};

/** The namespace of a prefix, or nothing for one that is not declared. */
export function namespaceOf(scope: Scope | undefined, prefix: string): string | undefined {
  for (let around = scope; around; around = around.outer) {
    const namespace = around.namespaces.get(prefix);
    if (namespace !== undefined) return namespace;
  }
  if (prefix === "") return "";
  return prefix === "xml" ? xmlNamespace : undefined;
}

/** Whether XML allows a declaration: the two reserved namespaces keep their own prefixes. */
export function mayDeclare(prefix: string, namespace: string): boolean {
  if (prefix === "xml") return namespace === xmlNamespace;
  if (prefix === "xmlns") return false;
  if (prefix !== "" && namespace === "") return false;
  return namespace !== xmlNamespace && namespace !== declarations;
}
