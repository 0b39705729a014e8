// Word for the web numbers the parts of its files, as in "word/document2.xml". Everything
// here knows them by the names that they have in other files.

import { contentTypesPart } from "./content-types";
import type { OfficeFiles } from "./office-files";
import { documentPart } from "./office-kinds";
import { parseOfficeXml } from "./office-xml";
import { officeRelationships, relationshipsPart, relationshipTarget } from "./relationships";
import { packXml } from "./xml/write-xml";
import { attribute, elements, setAttribute, type XmlElement } from "./xml/xml-tree";

/** The same parts, or others with the usual names where the main one has a number. */
export function withUsualNames(files: OfficeFiles): OfficeFiles {
  const main = files.has(documentPart) ? documentPart : numberedMain(files);
  if (!main || main === documentPart) return files;

  const names = new Map([[main, documentPart]]);
  for (const [part, kind] of linkedParts(files, main)) {
    const usual = `word/${kind}.xml`;
    const isNumbered = part !== usual && part.replace(/\d+\.xml$/, ".xml") === usual;
    const isFree = !files.has(usual) && ![...names.values()].includes(usual);
    // A file may have several headers and footers: theirs are numbered everywhere.
    if (isNumbered && isFree && !/^(header|footer)$/.test(kind)) names.set(part, usual);
  }
  for (const [part, usual] of [...names])
    names.set(relationshipsPart(part), relationshipsPart(usual));

  const renamed: OfficeFiles = new Map();
  for (const [part, bytes] of files) renamed.set(names.get(part) ?? part, bytes);
  edit(renamed, contentTypesPart, (entry) => {
    const usual = names.get(attribute(entry, "", "PartName").slice(1));
    if (usual) setAttribute(entry, "", "PartName", `/${usual}`);
  });
  for (const owner of ["", documentPart])
    edit(renamed, relationshipsPart(owner), (link) => {
      if (attribute(link, "", "TargetMode") === "External") return;
      const usual = names.get(relationshipTarget(owner, attribute(link, "", "Target")));
      if (usual) setAttribute(link, "", "Target", `/${usual}`);
    });
  return renamed;
}

function numberedMain(files: OfficeFiles): string | undefined {
  const linked = linkedParts(files, "").find(([, kind]) => kind === "officeDocument");
  return linked && /^word\/document\d+\.xml$/.test(linked[0]) ? linked[0] : undefined;
}

/** Each with the last word of the relationship's type, which says what it is. */
function linkedParts(files: OfficeFiles, owner: string): [part: string, kind: string][] {
  return [...officeRelationships(files, owner).values()]
    .filter(({ external }) => !external)
    .map(({ type, target }) => [
      relationshipTarget(owner, target),
      type.slice(type.lastIndexOf("/") + 1),
    ]);
}

function edit(files: OfficeFiles, part: string, change: (entry: XmlElement) => void): void {
  const bytes = files.get(part);
  if (!bytes) return;
  const document = parseOfficeXml(bytes);
  elements(document.root).forEach(change);
  files.set(part, packXml(document));
}
