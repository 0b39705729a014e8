// Adds parts, and addresses outside, to an imported Word file whose main part names them.

import { contentTypeLookup, contentTypesPart } from "../../../core/office/content-types";
import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { contentTypesNamespace, NS, parseOfficeXml } from "../../../core/office/office-xml";
import { addRelationships, relationshipsPart } from "../../../core/office/relationships";
import { documentStatePart } from "../../../core/office/state-part";
import { packXml } from "../../../core/office/xml/write-xml";
import { append, attribute, createElement, elements } from "../../../core/office/xml/xml-tree";
import { wordType } from "../write/word-package";

/** Adds a relationship of the main part, and gives its id. */
export function relate(files: OfficeFiles, link: Link): string {
  return relateAll(files, [link])[0];
}

export function relateAll(files: OfficeFiles, links: readonly Link[]): string[] {
  const name = relationshipsPart(documentPart);
  const list = parseOfficeXml(files.get(name) ?? `<Relationships xmlns="${NS.package}"/>`);
  const count = elements(list.root).length;
  const added = links.map(({ type, target, id, external = false }, at) =>
    createElement(NS.package, "Relationship", {
      Id: id ?? `rIdTamwick${count + at + 1}`,
      Type: type.includes(":") ? type : `${NS.relationship}/${type}`,
      Target: target,
      ...(external ? { TargetMode: "External" } : {}),
    }),
  );
  addRelationships(list.root, added);
  files.set(name, packXml(list));
  return added.map((link) => attribute(link, "", "Id"));
}

/** The type in full, or the last word of an ordinary one. */
export type Link = { type: string; target: string; id?: string; external?: boolean };

/** Adds one of Word's own parts under a name that is free, and gives the id of its relationship. */
export function addWordPart(
  files: OfficeFiles,
  kind: string,
  content: string | Uint8Array,
): string {
  let name = ["header", "footer"].includes(kind) ? `${kind}1.xml` : `${kind}.xml`;
  for (let number = 2; files.has(`word/${name}`); number += 1) name = `${kind}${number}.xml`;
  files.set(`word/${name}`, Buffer.from(content));
  addType(files, `word/${name}`, `${wordType}.${kind}+xml`);
  return relate(files, { type: kind, target: name });
}

/** Makes room for the part with the exact model. */
export function relateState(files: OfficeFiles): void {
  if (files.has(documentStatePart)) return;
  const typeOf = contentTypeLookup(parseOfficeXml(files.get(contentTypesPart)));
  if (!typeOf(documentStatePart)) addType(files, documentStatePart, "application/xml");
  const target = `../${documentStatePart}`;
  relate(files, { id: "rIdTamwickZezavav", type: "customXml", target });
}

export function addType(files: OfficeFiles, part: string, type: string): void {
  const types = parseOfficeXml(files.get(contentTypesPart));
  const entry = { PartName: `/${part}`, ContentType: type };
  append(types.root, createElement(contentTypesNamespace, "Override", entry));
  files.set(contentTypesPart, packXml(types));
}
