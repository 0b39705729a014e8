// Adds worksheets to a foreign package: an empty part each, and the three places that
// have to know it.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import {
  append,
  attribute,
  createElement,
  descendants,
  elements,
  setAttribute,
  type XmlDocument,
} from "../../../core/office/xml-tree";
import type { PackageStructure } from "../import/package-structure";

const worksheetType = "application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml";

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
    while (taken.has(partOf(number))) number++;
    const part = partOf(number);
    taken.add(part);
    let id = `rIdTamwick${number}`;
    while (ids.has(id)) id += "x";
    ids.add(id);

    const node = createElement(NS.sheet, "sheet", { name, sheetId: ++sheetId });
    setAttribute(node, NS.relationship, "r:id", id);
    append(list, node);
    const target = part.replace("xl/", "");
    const relationship = { Id: id, Type: `${NS.relationship}/worksheet`, Target: target };
    append(rels.root, createElement(NS.package, "Relationship", relationship));
    const override = { PartName: `/${part}`, ContentType: worksheetType };
    append(types.root, createElement(types.root.namespace, "Override", override));
    sheets.push({ name, node, part, doc: () => parseOfficeXml(emptyWorksheet) });
  }
}

const partOf = (number: number) => `xl/worksheets/tamwickSheet${number}.xml`;
const emptyWorksheet = `<worksheet xmlns="${NS.sheet}"><sheetData/></worksheet>`;
