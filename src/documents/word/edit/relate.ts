// Gives the main part of a Word file more parts and addresses to name.

import { contentTypeLookup, contentTypesPart } from "../../../core/office/content-types";
import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { contentTypesNamespace, NS, parseOfficeXml } from "../../../core/office/office-xml";
import { addRelationships, relationshipsPart } from "../../../core/office/relationships";
import { documentStatePart } from "../../../core/office/state-part";
import { packXml } from "../../../core/office/xml/write-xml";
import { append, attribute, createElement } from "../../../core/office/xml/xml-tree";

/** Adds a relationship of the main part, and gives its id. */
export function relate(files: OfficeFiles, attributes: Record<string, string>): string {
  const name = relationshipsPart(documentPart);
  const list = parseOfficeXml(files.get(name) ?? `<Relationships xmlns="${NS.package}"/>`);
  const added = createElement(NS.package, "Relationship", { Id: "rIdTamwick", ...attributes });
  addRelationships(list.root, [added]);
  files.set(name, packXml(list));
  return attribute(added, "", "Id");
}

/** Makes room for the part with the exact model. */
export function relateState(files: OfficeFiles): void {
  if (files.has(documentStatePart)) return;
  const types = parseOfficeXml(files.get(contentTypesPart));
  const isKnown = contentTypeLookup(types)(documentStatePart) !== undefined;
  if (!isKnown) {
    const entry = { PartName: `/${documentStatePart}`, ContentType: "application/xml" };
    append(types.root, createElement(contentTypesNamespace, "Override", entry));
    files.set(contentTypesPart, packXml(types));
  }
  relate(files, {
    Id: "rIdTamwickZezavav",
    Type: `${NS.relationship}/customXml`,
    Target: `../${documentStatePart}`,
  });
}
