// Follows the relationships between the parts of a package, never out of it.

import { posix } from "node:path";
import type { OfficeFiles } from "./office-files";
import { parseOfficeXml } from "./office-xml";
import { append, attribute, elements, setAttribute, type XmlElement } from "./xml/xml-tree";

export type OfficeRelationship = {
  type: string;
  external: boolean;
  target: string; // as written; `relationshipTarget` gives the part it names
};

/** The relationships part of a part: "word/_rels/document.xml.rels" for "word/document.xml". */
export function relationshipsPart(part: string): string {
  const slash = part.lastIndexOf("/") + 1;
  return `${part.slice(0, slash)}_rels/${part.slice(slash)}.rels`;
}

/** The name of the part that a target denotes. The package itself is the part "". */
export function relationshipTarget(part: string, target: string): string {
  if (typeof target !== "string" || target === "" || /[\\?#\0-\x1f]/.test(target))
    throw new Error("Invalid Office relationship.");
  const name = target.startsWith("/")
    ? target.slice(1)
    : posix.normalize(`${posix.dirname(part)}/${target}`);
  if (name.startsWith("../") || name.startsWith("/") || name.includes("/../"))
    throw new Error("Office relationship escapes its archive.");
  return name;
}

/** The relationships of a part by their Id, in document order. */
export function officeRelationships(
  files: OfficeFiles,
  part: string,
): Map<string, OfficeRelationship> {
  const bytes = files.get(relationshipsPart(part));
  if (!bytes) return new Map();
  return new Map(
    elements(parseOfficeXml(bytes, "relationships").root).map((node) => [
      attribute(node, "", "Id"),
      {
        type: attribute(node, "", "Type"),
        external: attribute(node, "", "TargetMode") === "External",
        target: attribute(node, "", "Target"),
      },
    ]),
  );
}

/** Adds relationships of another package to a parsed list, each under an id that is free there. */
export function addRelationships(list: XmlElement, added: readonly XmlElement[]): void {
  const ids = new Set(elements(list).map((node) => attribute(node, "", "Id")));
  for (const node of added) {
    let id = attribute(node, "", "Id");
    while (ids.has(id)) id += "x";
    ids.add(id);
    setAttribute(node, "", "Id", id);
    append(list, node);
  }
}
