// Reads Excel 2003 XML. Rows and cells follow each other there, and say their number only
// behind a gap; formulas and names are in R1C1 notation.

import { gridColumns } from "../../../core/model/cell-address";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import {
  attribute,
  child,
  childrenNamed,
  descendants,
  elements,
  givenAttribute,
  isElement,
  textContent,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { formatCodeOf } from "../named-formats";
import { addCell, emptySheet } from "../cells/add-cell";
import { charactersWide } from "../cells/column-width";
import { isoDateNumber } from "../cells/date-number";
import { usedRange } from "../cells/used-range";
import type {
  ConvertedNameRecord,
  GridCell,
  GridSheet,
  GridValue,
  GridWorkbook,
} from "../grid-workbook";
import { checkNameCount, middleCell, storedName } from "../names/relative-names";
import { formulaFromR1c1 } from "../r1c1-formula";
import { checkSheetCount } from "../sheet-count";
import { builtinNames, excel, ss } from "./excel-xml";

/** A cell as the file has it. Nearly all of a file is cells, so their elements don't stay. */
type WrittenCell = {
  index: string | undefined;
  style: string | undefined;
  across: number;
  down: number;
  formula: string | undefined;
  isArray: boolean;
  data?: { type: string; text: string };
};

type Lines = Map<XmlElement, WrittenCell[]>; // the cells of each row

type Reading = {
  lines: Lines;
  date1904: boolean;
  codes: ReadonlyMap<string, string>; // number formats by style
};

export function readExcelXml(bytes: Uint8Array): GridWorkbook {
  const lines: Lines = new Map();
  const { root } = parseLargeXml(bytes, "Excel 2003 workbook", {
    visit(element) {
      if (!isElement(element, ss, "Row")) return;
      lines.set(element, childrenNamed(element, ss, "Cell").map(writtenCell));
      element.children = [];
    },
  });
  const worksheets = childrenNamed(root, ss, "Worksheet");
  checkSheetCount(worksheets.length);
  const date1904 = !!child(child(root, excel, "ExcelWorkbook"), excel, "Date1904");
  const reading = { date1904, lines, codes: readCodes(child(root, ss, "Styles")) };
  return {
    sheets: worksheets.map((worksheet) => readWorksheet(worksheet, reading)),
    date1904,
    names: readNames(root, worksheets),
  };
}

/** A style without a format of its own has that of its parent. */
function readCodes(styles: XmlElement | undefined): Map<string, string> {
  const codes = new Map<string, string>();
  for (const style of elements(styles)) {
    const format = givenAttribute(child(style, ss, "NumberFormat"), ss, "Format");
    const code = format ? formatCodeOf(format) : codes.get(attribute(style, ss, "Parent"));
    const id = attribute(style, ss, "ID"); // some have none, and no cell or style can mean them
    if (id && code && code !== "General") codes.set(id, code);
  }
  return codes;
}

// --- Cells ----------------------------------------------------------------------

function writtenCell(element: XmlElement): WrittenCell {
  const data = child(element, ss, "Data");
  return {
    index: givenAttribute(element, ss, "Index"),
    style: givenAttribute(element, ss, "StyleID"),
    across: count(element, "MergeAcross"),
    down: count(element, "MergeDown"),
    formula: givenAttribute(element, ss, "Formula"),
    isArray: !!givenAttribute(element, ss, "ArrayRange"),
    ...(data && { data: { type: attribute(data, ss, "Type"), text: textContent(data) } }),
  };
}

function readWorksheet(worksheet: XmlElement, reading: Reading): GridSheet {
  const sheet = emptySheet(attribute(worksheet, ss, "Name"));
  const table = child(worksheet, ss, "Table");
  const columns = readColumns(table);
  let row = 0;
  for (const line of childrenNamed(table, ss, "Row")) {
    row = place(givenAttribute(line, ss, "Index"), row);
    const rowStyle = givenAttribute(line, ss, "StyleID");
    let col = 0;
    for (const written of reading.lines.get(line)!) {
      const { across, down } = written;
      col = place(written.index, col);
      if (across + down > 0)
        sheet.merges.push({ start: { row, col }, end: { row: row + down, col: col + across } });
      const style = written.style ?? rowStyle ?? columns[col]?.style;
      const cell = readCell(written, row, col, style, reading);
      if (cell) addCell(sheet, row, col, cell);
      col += 1 + across;
    }
    row += 1 + count(line, "Span");
  }
  const last = usedRange(sheet.cells.keys()).end.col;
  columns.forEach(({ width }, column) => {
    if (width && column <= last) sheet.columnWidths.set(column, charactersWide(width));
  });
  return sheet;
}

/** Where an element stands, which follows another one unless it says otherwise. */
function place(written: string | undefined, next: number): number {
  const index = Number(written ?? next + 1);
  if (!Number.isSafeInteger(index) || index < 1) throw new Error("Invalid cell address.");
  return index - 1;
}

function count(element: XmlElement, name: string): number {
  const number = Number(attribute(element, ss, name));
  return Number.isSafeInteger(number) && number > 0 ? number : 0;
}

type Column = { style?: string | undefined; width: number /* in points */ };

function readColumns(table: XmlElement | undefined): Column[] {
  const columns: Column[] = [];
  let next = 0;
  for (const element of childrenNamed(table, ss, "Column")) {
    const first = place(givenAttribute(element, ss, "Index"), next);
    next = Math.min(first + 1 + count(element, "Span"), gridColumns);
    const column = {
      style: givenAttribute(element, ss, "StyleID"),
      width: Number(attribute(element, ss, "Width")) || 0,
    };
    for (let at = first; at < next; at++) columns[at] = column;
  }
  return columns;
}

function readCell(
  { data, formula, isArray }: WrittenCell,
  row: number,
  col: number,
  style: string | undefined,
  { date1904, codes }: Reading,
): GridCell | undefined {
  if (!data && !formula) return undefined;
  const { type, text } = data ?? { type: "", text: "" };
  const cell: GridCell = readValue(type, text, date1904);
  const code = codes.get(style ?? "Default") ?? (type === "DateTime" ? "yyyy-mm-dd" : undefined);
  if (code) cell.formatCode = code;
  if (formula) cell.formula = formulaFromR1c1(`=${formula.replace(/^=/, "")}`, row, col).slice(1);
  if (isArray) cell.inArray = true;
  return cell;
}

function readValue(type: string, text: string, date1904: boolean): GridValue {
  if (text === "" && type !== "String") return { type: "blank" };
  switch (type) {
    case "Number": {
      const value = Number(text);
      if (text.trim() !== "" && Number.isFinite(value)) return { type: "number", value };
      break;
    }
    case "DateTime": {
      const value = isoDateNumber(text, date1904, -Infinity);
      if (value !== undefined) return { type: "number", value };
      break;
    }
    case "Boolean":
      return { type: "boolean", value: text === "1" || text === "true" };
    case "Error":
      if (isWorksheetError(text)) return { type: "error", value: text };
  }
  return { type: "text", value: text };
}

// --- Names ----------------------------------------------------------------------

function readNames(root: XmlElement, worksheets: readonly XmlElement[]): ConvertedNameRecord[] {
  const elements = descendants(root, ss, "NamedRange");
  checkNameCount(elements.length);
  return elements.flatMap((element): ConvertedNameRecord | [] => {
    const name = attribute(element, ss, "Name");
    if (builtinNames.has(name)) return [];
    const hidden = attribute(element, ss, "Hidden");
    if (!["", "0", "1"].includes(hidden)) throw new Error("Invalid converted name visibility.");
    const written = `=${attribute(element, ss, "RefersTo").replace(/^=/, "")}`;
    const seen = formulaFromR1c1(written, middleCell.row, middleCell.col);
    const scope = worksheets.findIndex((worksheet) => worksheet === element.parent?.parent);
    return {
      Name: name,
      Ref: storedName(seen, middleCell).slice(1),
      ...(hidden === "1" && { Hidden: true }),
      ...(scope >= 0 && { Sheet: scope }),
    };
  });
}
