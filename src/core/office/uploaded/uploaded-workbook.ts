// The cells of a workbook, edited in its own worksheet parts. Cached results are not
// calculated here: the next program that opens the file is told to do so.

import { cellAddress } from "../../model/cell-address";
import { fail } from "../../model/fail";
import { NS } from "../office-xml";
import { cellFormats, formatCell, type StatedFormat } from "../workbooks/cell-format";
import {
  bookPart,
  mostCells,
  openWorkbook,
  type OpenSheet,
  type OpenWorkbook,
} from "../workbooks/open-workbook";
import {
  countsFrom1904,
  sharedStrings,
  storedCell,
  type StoredCell,
} from "../workbooks/sheet-cells";
import { workbookChild } from "../workbooks/workbook-child";
import { encodeWorksheetText } from "../workbooks/worksheet-text";
import { sheetXml, xml } from "../xml/edit-xml";
import { packXml } from "../xml/write-xml";
import {
  append,
  attribute,
  child,
  createElement,
  elements,
  removeAttribute,
  removeNode,
  setAttribute,
  xmlNamespace,
  type XmlDocument,
  type XmlElement,
} from "../xml/xml-tree";
import { validateOfficeArchive } from "../zip/read-archive";
import { writeOfficeArchive } from "../zip/write-archive";
import { addSheets } from "./add-sheets";
import { edits, value, type Edit } from "./edit-values";
import { insertCell } from "./insert-cell";
import { safeFormula } from "./safe-formula";
import type { UploadedFileEditor } from "./uploaded-file";

export type WorkbookCells = {
  kind: "xlsx";
  sheets: { id: string; name: string; cells: UploadedCell[] }[];
};

/**
 * The id is the cell's address, which an edit states again to say which cell it means.
 */
type UploadedCell = StoredCell & { id: string; format: StatedFormat };

const stylesPart = "xl/styles.xml";

/**
 * Parses the package once. The model is a snapshot of the parsed cells, while save goes on
 * changing the same trees and the same map of parts. Later calls therefore build on earlier ones,
 * and the model does not follow them.
 */
export function openUploadedWorkbook(bytes: Uint8Array): UploadedFileEditor<WorkbookCells> {
  const files = validateOfficeArchive(bytes);
  const workbook = openWorkbook(files);
  const strings = files.get("xl/sharedStrings.xml");
  const styles = files.get(stylesPart);
  const formatOf = cellFormats(styles && xml(styles));
  const context = {
    strings: sharedStrings(strings && sheetXml(strings).root),
    date1904: countsFrom1904(workbook.book.root),
  };
  return {
    model: {
      kind: "xlsx",
      sheets: workbook.sheets.map(({ id, name, cells }) => ({
        id,
        name,
        cells: Array.from(cells, ([address, cell]) => ({
          id: address,
          format: formatOf(cell),
          ...storedCell(cell, context),
        })),
      })),
    },
    save: (body) => saveWorkbook(workbook, body),
  };
}

function saveWorkbook(workbook: OpenWorkbook, body: unknown): Uint8Array {
  const { files, book, sheets } = workbook;
  // New worksheets come first, so that edits in the same body can fill them.
  const added = addSheets(workbook, (body as { newSheets?: unknown } | undefined)?.newSheets);
  let styles: XmlDocument | undefined;
  for (const edit of edits(body)) {
    const sheet = added.get(edit.sheet) ?? sheets.find(({ id }) => id === edit.sheet);
    if (!sheet) return fail(400, "Unknown worksheet");
    // An edit of the format alone needs an element too, since the style index is an attribute of
    // the cell.
    const cell = findOrInsert(sheet, edit.id);
    if (edit.formatOnly !== true) setCell(cell, edit);
    if (edit.format !== undefined) {
      const stored = files.get(stylesPart);
      if (!stored)
        return fail(
          400,
          "This workbook has no style table; add styles in an Office application first",
        );
      // Parsed at the first edit with a format and shared by the later ones, so that each new
      // style index counts the styles added before it. Parsing the stored part again for each edit
      // would drop those.
      formatCell((styles ??= xml(stored)), cell, edit.format);
    }
    sheet.isChanged = true;
  }
  // Worksheets without the mark keep the bytes they already have in the map.
  for (const { isChanged, part, document } of sheets)
    if (isChanged) files.set(part, packXml(document));
  if (styles) files.set(stylesPart, packXml(styles));
  askForCalculation(book.root);
  files.set(bookPart, packXml(book));
  return writeOfficeArchive(files);
}

function findOrInsert(sheet: OpenSheet, address: string): XmlElement {
  cellAddress(address);
  const found = sheet.cells.get(address);
  if (found) return found;
  // A full worksheet still lets its present cells be edited: at 20,000 cells only a new address is
  // refused.
  if (sheet.cells.size >= mostCells) fail(413, "Too many cells");
  const cell = insertCell(sheet.document.root, address);
  // Without this entry, a second edit of the same address would insert another element for it.
  sheet.cells.set(address, cell);
  return cell;
}

/**
 * Stricter than Number, which also reads "0x10", "Infinity" and blanks. This takes "5.", ".5" and
 * "-1e3", but not "1,5".
 */
const decimalNumber = /^[+-]?([0-9]+(\.[0-9]*)?|\.[0-9]+)([eE][+-]?[0-9]+)?$/;

/**
 * The checks all stand before the first removal, so a refused value leaves the cell's content as
 * it was.
 */
function setCell(cell: XmlElement, edit: Edit) {
  // A formula that states any type is refused, because other cells may depend on it. A plain one
  // states none and can be replaced.
  if (attribute(child(cell, NS.sheet, "f"), "", "t") !== "")
    fail(400, "Shared and array formulas must be edited in a full Office editor");
  const text = value(edit.value);
  const type = edit.type;
  if (type !== "text" && type !== "number" && type !== "boolean" && type !== "formula")
    return fail(400, "Invalid cell type");
  if (type === "number" && text !== "" && !isFiniteNumber(text)) fail(400, "Enter a valid number");
  if (type === "boolean" && text !== "0" && text !== "1")
    fail(400, "Boolean values must be 0 or 1");
  const formula = type === "formula" ? safeFormula(text) : undefined;

  // Only the value, the inline text and the formula go; other children of the cell stay.
  for (const old of elements(cell)) if (["v", "is", "f"].includes(old.local)) removeNode(old);
  // These tie the old value to data types and array formulas.
  removeAttribute(cell, "", "vm");
  removeAttribute(cell, "", "cm");
  // Text is stored inside the cell, so the shared strings need no new entry. A formula is typed as
  // a number to match its placeholder result.
  setAttribute(cell, "", "t", { text: "inlineStr", boolean: "b", number: "n", formula: "n" }[type]);
  const add = (name: string, content: string) =>
    append(cell, createElement(NS.sheet, name, {}, [content]));
  if (type === "text") {
    const plain = createElement(NS.sheet, "t", {}, [encodeWorksheetText(text)]);
    setAttribute(plain, xmlNamespace, "xml:space", "preserve");
    append(cell, createElement(NS.sheet, "is", {}, [plain]));
  } else if (formula !== undefined) {
    add("f", encodeWorksheetText(formula));
    // Stands in as the result until the calculation that askForCalculation requests for the next
    // opening.
    add("v", "0");
  } else add("v", text);
}

/**
 * The pattern alone would take "1e999", which Number turns into Infinity.
 */
const isFiniteNumber = (text: string) => decimalNumber.test(text) && Number.isFinite(Number(text));

function askForCalculation(workbook: XmlElement) {
  workbookChild(workbook, "calcPr", { fullCalcOnLoad: "1", forceFullCalc: "1" });
}
