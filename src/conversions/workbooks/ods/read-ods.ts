// Reads OpenDocument spreadsheets. Rows and cells may be repeated a million times there, so
// repeats are counted, and only cells that hold something become cells here.

import { gridColumns, gridRows } from "../../../core/model/cell-address";
import type { OfficeFiles } from "../../../core/office/office-files";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { attribute, elements, type XmlElement } from "../../../core/office/xml/xml-tree";
import { cellName } from "../../../formula/cell-address";
import { nameKey } from "../../../formula/identifiers";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { addCell, emptySheet } from "../cells/add-cell";
import { charactersWide } from "../cells/column-width";
import { cellPlace, saysPlace } from "../cells/refusal-place";
import { usedRange } from "../cells/used-range";
import { failLocked } from "../grid-library/bare-workbook";
import type { GridCell, GridSheet, GridWorkbook } from "../grid-workbook";
import { checkSheetCount } from "../sheet-count";
import { readWorkbookPackage } from "../workbook-package";
import { cellValue, isEmptyText } from "./cell-content";
import { readCellStyles, type CellStyles } from "./cell-styles";
import { readOdsNames } from "./ods-names";
import { ods } from "./open-document";
import { readOpenFormula } from "./open-formula/read-open-formula";

const mostRows = 20_000;
const most = { formulas: 100_000, emptyTexts: 20_000, dates: 20_000 }; // in the whole document

/** A cell as the file has it, unchecked. Nearly all of a file is cells, so their elements don't stay. */
type WrittenCell = {
  columns: number; // that have it
  width: number; // with those that it covers
  height: number;
  style: string;
  formula: string; // in OpenDocument's notation
  isEmptyText: boolean;
  cell: GridCell; // but for its formula and the number format of its style
};

type Lines = Map<XmlElement, WrittenCell[]>; // the cells of each row

/** What the document has held so far. */
type Reading = {
  lines: Lines;
  styles: CellStyles;
  found: { formulas: number; emptyTexts: number; dates: number };
};

/** A cell, or a block of equal ones. Row and column count from 0. */
type Block = {
  written: WrittenCell;
  row: number;
  col: number;
  rows: number;
  usualStyle: string; // of cells without one, as their row or column has it
};

export function readOds(bytes: Uint8Array, files = readWorkbookPackage(bytes)): GridWorkbook {
  if (isLocked(files)) failLocked();
  const { content, lines, date1904 } = readContent(files);
  const found = wantedElements(content);
  const { table: tables } = found;
  const names = tables.map((table) => attribute(table, ods.table, "name"));
  checkSheetCount(names.length);
  if (new Set(names.map(nameKey)).size < names.length)
    throw new Error("Invalid OpenDocument worksheet mapping.");

  const reading: Reading = {
    lines,
    styles: readCellStyles([
      ...(files.has("styles.xml") ? [root(files, "styles.xml")] : []),
      content,
    ]),
    found: { formulas: 0, emptyTexts: 0, dates: 0 },
  };
  return {
    sheets: tables.map((table, index) => readTable(table, names[index]!, reading)),
    date1904,
    names: readOdsNames([...found["named-expression"], ...found["named-range"]], names),
  };
}

/** All at once: most of a long document is cells. */
function wantedElements(content: XmlElement) {
  const found = {
    table: [] as XmlElement[],
    "named-expression": [] as XmlElement[],
    "named-range": [] as XmlElement[],
  };
  const look = (node: XmlElement) => {
    for (const below of node.children) {
      if (below.kind !== "element" || below.namespace === ods.text) continue;
      if (below.namespace === ods.table && Object.hasOwn(found, below.local))
        found[below.local as keyof typeof found].push(below);
      look(below);
    }
  };
  look(content);
  return found;
}

/** Then the parts are there, but nobody can read them. */
function isLocked(files: OfficeFiles): boolean {
  const manifest = files.get("META-INF/manifest.xml") ?? new Uint8Array();
  return Buffer.from(manifest).includes("encryption-data");
}

const label = "OpenDocument workbook";

function root(files: OfficeFiles, part: string): XmlElement {
  return parseLargeXml(files.get(part), label).root;
}

/** Rows are read while the text is parsed. The first day is told before them. */
function readContent(files: OfficeFiles) {
  const lines: Lines = new Map();
  let date1904 = false;
  const { root: content } = parseLargeXml(files.get("content.xml"), label, {
    visit(element) {
      if (element.namespace !== ods.table) return;
      if (element.local === "null-date")
        date1904 ||= attribute(element, ods.table, "date-value").startsWith("1904-01-01");
      if (element.local !== "table-row") return;
      const cells = elements(element).filter(isCell);
      lines.set(
        element,
        cells.map((cell) => writtenCell(cell, date1904)),
      );
      element.children = cells.filter(holdsMoreThanText);
    },
  });
  return { content, lines, date1904 };
}

/** Such as a table of its own. */
function holdsMoreThanText({ children }: XmlElement): boolean {
  return children.some((child) => child.kind === "element" && child.namespace !== ods.text);
}

// --- Cells ----------------------------------------------------------------------

function readTable(table: XmlElement, name: string, reading: Reading): GridSheet {
  const sheet = emptySheet(name);
  const tableColumns = readColumns(table);
  let row = 0;
  for (const line of partsOf(table, "table-row")) {
    const rows = repeats(line, "number-rows-repeated", gridRows);
    const rowStyle = attribute(line, ods.table, "default-cell-style-name");
    let col = 0;
    let at = 0; // among the columns
    for (const written of reading.lines.get(line)!) {
      while (tableColumns[at] && tableColumns[at]!.end <= col) at++;
      const usualStyle = rowStyle || (tableColumns[at]?.cellStyle ?? "");
      const columns = checkedCount(written.columns, gridColumns);
      readBlock(sheet, { written, row, col, rows, usualStyle }, reading);
      col += columns;
      if (col > gridColumns) throw new Error("OpenDocument columns exceed worksheet limits.");
    }
    row += rows;
    if (row > gridRows) throw new Error("OpenDocument rows exceed worksheet limits.");
  }
  readWidths(tableColumns, sheet, reading);
  return sheet;
}

/** Rows or columns. They may stand in groups and headings; those of tables inside cells are not meant. */
function partsOf(node: XmlElement, name: "table-row" | "table-column"): XmlElement[] {
  return elements(node).flatMap((element) => {
    if (element.local === name) return element;
    return /^table(?:-row|-column)?$/.test(element.local) ? [] : partsOf(element, name);
  });
}

function isCell({ namespace, local }: XmlElement): boolean {
  return namespace === ods.table && (local === "table-cell" || local === "covered-table-cell");
}

function repeats(element: XmlElement, name: string, limit: number): number {
  return checkedCount(count(element, name), limit);
}

function count(element: XmlElement, name: string): number {
  const text = attribute(element, ods.table, name);
  return text === "" ? 1 : Number(text);
}

function checkedCount(count: number, limit: number): number {
  if (!Number.isSafeInteger(count) || count < 1 || count > limit)
    throw new Error("Invalid OpenDocument repeated row or column.");
  return count;
}

function writtenCell(element: XmlElement, date1904: boolean): WrittenCell {
  const cell: GridCell = cellValue(element, date1904);
  const code = usualCode(element);
  if (code) cell.formatCode = code;
  if (attribute(element, ods.table, "number-matrix-rows-spanned")) cell.inArray = true;
  return {
    columns: count(element, "number-columns-repeated"),
    width: count(element, "number-columns-spanned"),
    height: count(element, "number-rows-spanned"),
    style: attribute(element, ods.table, "style-name"),
    formula: attribute(element, ods.table, "formula"),
    isEmptyText: cell.value === "" && isEmptyText(element),
    cell,
  };
}

function readBlock(sheet: GridSheet, block: Block, reading: Reading) {
  const { written, row, col, rows } = block;
  const width = checkedCount(written.width, gridColumns);
  const height = checkedCount(written.height, gridRows);
  if (height * width > 1)
    sheet.merges.push({
      start: { row, col },
      end: { row: row + height - 1, col: col + width - 1 },
    });
  if (written.cell.type === "blank" && !written.formula) return;
  const cell = readCell(sheet.name, block, reading);
  for (let down = 0; down < rows; down++)
    for (let right = 0; right < written.columns; right++)
      addCell(sheet, row + down, col + right, cell);
}

function readCell(sheet: string, block: Block, { styles, found }: Reading): GridCell {
  const { written, rows, usualStyle } = block;
  const { cell, style, formula, columns } = written;
  if (formula) checkFormulaCell(block, ++found.formulas);
  if (written.isEmptyText) {
    found.emptyTexts += rows * columns;
    if (isOutside(block) || found.emptyTexts > most.emptyTexts)
      throw new Error("OpenDocument explicit text cells exceed the local worksheet limits.");
  }
  if (styles.dates.has(style)) {
    found.dates += rows * columns;
    if (isOutside(block) || found.dates > most.dates)
      throw new Error("OpenDocument styled dates exceed the local worksheet limits.");
  }
  const code = styles.codes.get(style || usualStyle);
  if (code) cell.formatCode = code;
  if (!formula) return cell;
  return saysPlace(
    () => cellPlace(sheet, cellName(block.row, block.col)),
    () => withFormula(cell, formula),
  );
}

function isOutside({ row, rows }: Block): boolean {
  return row + rows > mostRows;
}

function checkFormulaCell({ written, row, rows }: Block, formulas: number) {
  if (rows > 1 || written.columns > 1)
    throw new Error(
      "Repeated OpenDocument formula cells are not implemented yet. The original is unchanged.",
    );
  if (row >= mostRows || formulas > most.formulas)
    throw new Error("OpenDocument formulas exceed the local worksheet limits.");
}

function withFormula(cell: GridCell, written: string): GridCell {
  const formula = readOpenFormula(written).slice(1);
  // An error that nobody calculated is stored as a formula of its own.
  if (isWorksheetError(formula)) return { ...cell, type: "error", value: formula, formula };
  cell.formula = formula;
  return cell;
}

/** For values whose style says nothing of them. */
function usualCode(element: XmlElement): string | undefined {
  switch (attribute(element, ods.office, "value-type")) {
    case "date":
      return /T(?!00:00:00)/.test(attribute(element, ods.office, "date-value"))
        ? "m/d/yy h:mm"
        : "m/d/yy";
    case "time":
      return "h:mm:ss";
    case "percentage":
      return "0.00%";
    default:
      return undefined;
  }
}

// --- Columns --------------------------------------------------------------------

/** A run of equal columns. */
type Columns = {
  end: number; // the one behind them
  style: string;
  cellStyle: string;
};

function readColumns(table: XmlElement): Columns[] {
  let end = 0;
  return partsOf(table, "table-column").map((column) => {
    end += repeats(column, "number-columns-repeated", gridColumns);
    return {
      end,
      style: attribute(column, ods.table, "style-name"),
      cellStyle: attribute(column, ods.table, "default-cell-style-name"),
    };
  });
}

/** As far as there are cells: styles often go on to the edge of the grid. */
function readWidths(columns: readonly Columns[], sheet: GridSheet, { styles }: Reading) {
  const last = usedRange(sheet.cells.keys()).end.col;
  let col = 0;
  for (const { end, style } of columns) {
    const width = styles.columnWidths.get(style);
    for (; col < end && col <= last; col++)
      if (width) sheet.columnWidths.set(col, charactersWide(width));
    if (col > last) return;
  }
}
