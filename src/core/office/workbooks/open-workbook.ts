// The worksheets of a workbook, parsed and ready to be read or edited.

import { posix } from "node:path";
import { fail } from "../../model/fail";
import type { OfficeFiles } from "../office-files";
import { officeKinds } from "../office-kinds";
import { NS } from "../office-xml";
import type { XmlVisitor } from "../xml/bounded-xml";
import { requiredPart, sheetXml, xml } from "../xml/edit-xml";
import {
  attribute,
  child,
  childrenNamed,
  descendants,
  elements,
  isElement,
  type XmlDocument,
  type XmlElement,
  type XmlNode,
} from "../xml/xml-tree";
import { CellOrder, cellMarkup, readPlainCell, type CellMarkup } from "./sheet-cells";

/** A worksheet while it is edited. */
export type OpenSheet = {
  id: string;
  name: string;
  part: string;
  document: XmlDocument;
  cells: Map<string, XmlElement>; // by address
  isChanged: boolean;
};

export type OpenWorkbook = {
  files: OfficeFiles;
  book: XmlDocument;
  relationships: XmlDocument;
  sheets: OpenSheet[];
};

export const bookPart = officeKinds.workbook.mainPart;
export const bookRelationshipsPart = "xl/_rels/workbook.xml.rels";
export const mostSheets = 50;
export const mostCells = 20_000; // of one worksheet

export function openWorkbook(files: OfficeFiles): OpenWorkbook {
  const { nodes, ...opened } = openBook(files);
  const sheets = nodes.map((node, position) => openSheet(opened, node, position));
  return { ...opened, sheets };
}

/** The workbook without its worksheets, for those who open one after the other. */
export type OpenBook = Omit<OpenWorkbook, "sheets"> & {
  nodes: XmlElement[]; // one for each worksheet
};

export function openBook(files: OfficeFiles): OpenBook {
  const book = xml(requiredPart(files, bookPart));
  const relationships = xml(requiredPart(files, bookRelationshipsPart));
  if (book.root.namespace !== NS.sheet || isProtected(book.root))
    fail(400, "Protected or unsupported workbook");
  const nodes = childrenNamed(child(book.root, NS.sheet, "sheets"), NS.sheet, "sheet");
  if (nodes.length > mostSheets) fail(413, "Workbook exceeds 50 worksheets");
  return { files, book, relationships, nodes };
}

/** Some programs write the element into every workbook; only its locks protect anything. */
function isProtected(workbook: XmlElement): boolean {
  const protection = child(workbook, NS.sheet, "workbookProtection");
  return ["lockStructure", "lockWindows", "lockRevision"].some((lock) =>
    ["1", "true"].includes(attribute(protection, "", lock)),
  );
}

/** Is given each cell in turn. There is an element only for cells with unusual markup. */
type CellTaker = (address: string, cell: CellMarkup, element?: XmlElement) => void;

/** With a taker, the cells are in neither the document nor the list. */
export function openSheet(
  { files, relationships }: Pick<OpenBook, "files" | "relationships">,
  node: XmlElement,
  position: number,
  take?: CellTaker,
): OpenSheet {
  const id = attribute(node, NS.relationship, "id");
  const relationship = elements(relationships.root).find(
    (each) => attribute(each, "", "Id") === id,
  );
  if (!relationship || attribute(relationship, "", "TargetMode") === "External")
    return fail(400, "Invalid worksheet relationship");
  const target = attribute(relationship, "", "Target");
  const part = target.startsWith("/") ? target.slice(1) : posix.normalize(`xl/${target}`);
  if (!part.startsWith("xl/worksheets/")) fail(400, "Unsupported worksheet location");
  const cells: OpenSheet["cells"] = new Map();
  const document = sheetXml(requiredPart(files, part), cellVisitor(cells, take));
  if (descendants(document.root, NS.sheet, "sheetProtection").length > 0)
    fail(400, "Protected worksheets must be edited in Excel");
  const name = attribute(node, "", "name");
  return { id: String(position), name, part, document, cells, isChanged: false };
}

/** Counts the cells as they come: a worksheet with too many is refused after the first of them. */
function cellVisitor(cells: OpenSheet["cells"], take: CellTaker | undefined): XmlVisitor {
  const order = new CellOrder();
  let count = 0;
  function countCell() {
    if (++count > mostCells) fail(413, "Worksheet exceeds 20,000 existing cells");
  }

  function visit(element: XmlElement) {
    const row = isSheetRow(element) ? element : element.parent;
    if (!row || !isSheetRow(row)) return;
    order.enter(row);
    if (row === element) {
      if (take) row.children = row.children.filter((each) => !isCell(each));
    } else if (isCell(element)) {
      countCell();
      const address = order.addressOf(element, row);
      if (take) take(address, cellMarkup(element), element);
      else cells.set(address, element);
    }
  }

  let plainRow: XmlElement | undefined; // the last one that was asked about

  function read(text: string, at: number, row: XmlElement): number | undefined {
    // Cells without a prefix are what they seem only in a row without one.
    if (row !== plainRow && (row.name !== "row" || !isSheetRow(row))) return undefined;
    plainRow = row;
    const found = readPlainCell(text, at);
    if (!found) return undefined;
    countCell();
    take!(order.pass(found.address, row), found.cell);
    return found.end;
  }

  return { visit, read: take && read };
}

const isCell = (node: XmlNode) => isElement(node, NS.sheet, "c");

function isSheetRow(element: XmlElement): boolean {
  return isElement(element, NS.sheet, "row") && isElement(element.parent, NS.sheet, "sheetData");
}
