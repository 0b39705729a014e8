// The texts that cells share stand in a part of their own, each under its number. A text that was deleted
// from all cells would still be read there by whoever gets the file. Its place stays, as cells count on it.
// Which are used, the worksheets as they are written say: our model may read a text otherwise.

import type { Steps } from "../../../core/model/steps";
import type { OfficeFiles } from "../../../core/office/office-files";
import { NS } from "../../../core/office/office-xml";
import { openSheet } from "../../../core/office/workbooks/open-workbook";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  childrenNamed,
  createElement,
  setChildren,
  textContent,
} from "../../../core/office/xml/xml-tree";
import { sharedStringsPart, type PackageStructure } from "../import/package-structure";

export function* emptyUnusedTexts(
  files: OfficeFiles,
  { rels, sheets }: PackageStructure,
): Steps<void> {
  const part = sharedStringsPart(rels);
  const bytes = files.get(part);
  if (!bytes) return;
  const used = new Set<number>();
  for (const [position, { node }] of sheets.entries()) {
    yield;
    openSheet({ files, relationships: rels }, node, position, (_address, { type, value }) => {
      if (type === "s") used.add(Number(value));
    });
  }
  yield;
  const document = parseLargeXml(bytes, "Office XML");
  const unused = childrenNamed(document.root, NS.sheet, "si").filter(
    (entry, number) => !used.has(number) && textContent(entry) !== "",
  );
  if (unused.length === 0) return;
  for (const entry of unused) setChildren(entry, [createElement(NS.sheet, "t")]);
  files.set(part, packXml(document));
}
