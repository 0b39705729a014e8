// Adds worksheets to a foreign package: an empty part each, and the three places that
// have to know it.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import {
  addedWorksheetPart,
  emptyWorksheet,
  enterWorksheet,
} from "../../../core/office/workbooks/enter-worksheet";
import {
  attribute,
  descendants,
  elements,
  type XmlDocument,
} from "../../../core/office/xml/xml-tree";
import type { PackageStructure } from "../import/package-structure";

/** The parts themselves are for the caller to store, once they have their content. */
export function addWorksheets(
  files: OfficeFiles,
  { book, rels, sheets }: PackageStructure,
  types: XmlDocument,
  names: readonly string[],
): void {
  const list = descendants(book.root, NS.sheet, "sheets")[0]!;
  const taken = new Set(files.keys());
  const ids = new Set(elements(rels.root).map((each) => attribute(each, "", "Id")));
  let sheetId = Math.max(
    0,
    ...sheets.map(({ node }) => Number(attribute(node, "", "sheetId")) || 0),
  );
  let number = 1;
  for (const name of names) {
    while (taken.has(addedWorksheetPart(number))) number++;
    const part = addedWorksheetPart(number);
    taken.add(part);
    let id = `rIdTamwick${number}`;
    while (ids.has(id)) id += "x";
    ids.add(id);

    const node = enterWorksheet(
      { list, relationships: rels.root, types: types.root },
      { name, part, sheetId: ++sheetId, relationship: id },
    );
    sheets.push({ name, node, part, doc: () => parseOfficeXml(emptyWorksheet) });
  }
}
