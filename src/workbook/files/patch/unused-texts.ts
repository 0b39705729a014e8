// The texts that cells share stand in a part of their own, each under its number. A text that was deleted
// from all cells would still be read there by whoever gets the file. Its place stays, as cells count on it.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS } from "../../../core/office/office-xml";
import { sharedStrings } from "../../../core/office/workbooks/sheet-cells";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import { childrenNamed, createElement, setChildren } from "../../../core/office/xml/xml-tree";
import type { WorkbookModel } from "../../model/workbook-model";

export function emptyUnusedTexts(files: OfficeFiles, part: string, edited: WorkbookModel): void {
  const bytes = files.get(part);
  if (!bytes) return;
  const document = parseLargeXml(bytes, "Office XML");
  const used = textsOf(edited);
  const entries = childrenNamed(document.root, NS.sheet, "si");
  const unused = sharedStrings(document.root).flatMap((text, at) =>
    text === "" || used.has(text) ? [] : entries[at]!,
  );
  if (unused.length === 0) return;
  for (const entry of unused) setChildren(entry, [createElement(NS.sheet, "t")]);
  files.set(part, packXml(document));
}

function textsOf({ sheets }: WorkbookModel): ReadonlySet<unknown> {
  const texts = new Set<unknown>();
  for (const { cells } of sheets) for (const address in cells) texts.add(cells[address]!.value);
  return texts;
}
