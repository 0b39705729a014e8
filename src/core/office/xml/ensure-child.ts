// Sets a property among properties whose order is fixed: other programs call a file
// damaged when they stand in another one.

import { NS } from "../office-xml";
import { child, createElement, insertBefore, setAttribute, type XmlElement } from "./xml-tree";

/**
 * Finds a child, or creates it at its place in the order, and sets its attributes.
 * Word's elements and attributes get the prefix "w", others none.
 */
export function ensureChild(
  parent: XmlElement,
  namespace: string,
  local: string,
  attributes: Record<string, string | number>,
  order: readonly string[],
): XmlElement {
  const isWord = namespace === NS.word;
  const prefix = isWord ? "w:" : "";
  let found = child(parent, namespace, local);
  if (!found) {
    found = createElement(namespace, prefix + local);
    const later = order.slice(order.indexOf(local) + 1);
    const next = parent.children.find(
      (node) => node.kind === "element" && later.includes(node.local),
    );
    insertBefore(parent, found, next);
  }
  for (const [name, value] of Object.entries(attributes))
    setAttribute(found, isWord ? NS.word : "", prefix + name, value);
  return found;
}
