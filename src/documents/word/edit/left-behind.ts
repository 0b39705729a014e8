// What was taken away shall not travel on in the file: the address of a removed link, a removed
// picture, or all the text of an old model.

import { contentTypesPart } from "../../../core/office/content-types";
import { documentPart } from "../../../core/office/office-kinds";
import type { OfficeFiles } from "../../../core/office/office-files";
import { parseOfficeXml } from "../../../core/office/office-xml";
import { relationshipsPart, relationshipTarget } from "../../../core/office/relationships";
import { documentStatePart } from "../../../core/office/state-part";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  attribute,
  elements,
  removeNode,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { aliasKey } from "../../../core/office/zip/part-name";
import { documentStates } from "../document-state";

/** `files` are the edited parts, which get others where that is needed. */
export function removeLeftBehind(files: OfficeFiles, original: OfficeFiles): void {
  for (const [part, content] of [...files]) {
    const before = original.get(part);
    if (!before || before === content || !files.has(relationshipsPart(part))) continue;
    // Many parts are related without being named: styles, notes, settings.
    removeRelationships(files, part, (link) => {
      const id = attribute(link, "", "Id");
      return names(before, id) && !names(content, id);
    });
  }
}

/** Word gives the part with our model another name when it saves the file, and keeps it. */
export function removeRenamedModels(files: OfficeFiles): void {
  const old = documentStates(files).filter((part) => part !== documentStatePart);
  const keys = old.map(aliasKey);
  removeRelationships(files, documentPart, (link) =>
    targetsOf(documentPart, [link]).some((target) => keys.includes(target)),
  );
  for (const part of old) if (files.has(part)) removePart(files, aliasKey(part));
}

function names(part: Uint8Array, id: string): boolean {
  const bytes = Buffer.from(part.buffer, part.byteOffset, part.byteLength);
  return bytes.includes(`"${id}"`) || bytes.includes(`'${id}'`);
}

/** Parts to which nothing leads any more go, too. */
function removeRelationships(
  files: OfficeFiles,
  part: string,
  isUnused: (link: XmlElement) => boolean,
): void {
  const name = relationshipsPart(part);
  const bytes = files.get(name);
  if (!bytes) return;
  const list = parseOfficeXml(bytes, "Office relationships");
  const unused = elements(list.root).filter(isUnused);
  if (unused.length === 0) return;
  for (const link of unused) removeNode(link);
  files.set(name, packXml(list));
  for (const target of targetsOf(part, unused))
    if (!isRelated(files, target)) removePart(files, target);
}

function removePart(files: OfficeFiles, target: string): void {
  const part = [...files.keys()].find((name) => aliasKey(name) === target);
  if (part === undefined) return;
  removeRelationships(files, part, () => true);
  files.delete(relationshipsPart(part));
  files.delete(part);
  const types = parseOfficeXml(files.get(contentTypesPart), "Office content types");
  const own = elements(types.root).find(
    (entry) => aliasKey(attribute(entry, "", "PartName").slice(1)) === target,
  );
  if (!own) return;
  removeNode(own);
  files.set(contentTypesPart, packXml(types));
}

function isRelated(files: OfficeFiles, target: string): boolean {
  return [...files].some(([name, bytes]) => {
    const [, folder, owner] = /^(.*?)_rels\/([^/]*)\.rels$/.exec(name) ?? [];
    if (owner === undefined) return false;
    const links = elements(parseOfficeXml(bytes, "Office relationships").root);
    return targetsOf(`${folder}${owner}`, links).includes(target);
  });
}

/** The parts that they name, as they are compared. */
function targetsOf(part: string, links: readonly XmlElement[]): string[] {
  return links.flatMap((link) => {
    if (attribute(link, "", "TargetMode") === "External") return [];
    try {
      return aliasKey(relationshipTarget(part, attribute(link, "", "Target")));
    } catch {
      return []; // no name of a part
    }
  });
}
