// Table references in formulas, such as `Sales[Jan]` or `[@Amount]`: finding them in
// text, and the cells they stand for.

import type { WorksheetModel } from "../workbook/model/workbook-model";
import {
  cellName,
  dataRange,
  parseCellRef,
  type CellPosition,
  type CellRectangle,
} from "./cell-address";
import { nameKey } from "./identifiers";
import type { ReferenceLocation, StructuredReference } from "./types";
import { failWith } from "./values/worksheet-errors";

const tableName = /(?:[A-Za-z_][A-Za-z0-9_]*)?(?=\[)/y;

const heading = String.raw`([^[\]\r\n]+)`;
const columns = new RegExp(
  String.raw`\[\[#(all|headers|data|this row)\],\[${heading}\]\]|\[\[${heading}\]:\[${heading}\]\]|\[(@?)${heading}\]`,
  "iy",
);

const selectors = new Map<string, StructuredReference["selector"]>([
  ["all", "all"],
  ["headers", "headers"],
  ["data", "data"],
  ["this row", "row"],
]);

/** The table reference that starts exactly at this position. */
export function structuredReference(text: string, at = 0): StructuredReference | undefined {
  tableName.lastIndex = at;
  const name = tableName.exec(text)?.[0];
  if (name === undefined) return undefined;
  columns.lastIndex = at + name.length;
  const match = columns.exec(text);
  if (!match) return undefined;
  const [form, special, ofSpecial, from, to, thisRow, single] = match;
  const first = (ofSpecial ?? from ?? single)!;
  const last = to ?? first;
  if (!isHeading(first) || !isHeading(last)) return undefined;
  const selector = special ? selectors.get(special.toLowerCase())! : thisRow ? "row" : "data";
  return { name, selector, first, last, length: name.length + form.length };
}

function isHeading(text: string): boolean {
  return text.trim() !== "" && !/[#@]/.test(text);
}

export type Table = {
  sheet: WorksheetModel;
  name: string;
  area: CellRectangle;
  headings: () => ReadonlyMap<string, number>; // `nameKey` of each to its column in the sheet
};

/** Finds the cells of a reference in the formula of `currentCell` on `currentSheet`. */
export type TableResolver = (
  currentSheet: string | undefined,
  currentCell: string | undefined,
  reference: StructuredReference,
) => ReferenceLocation;

/**
 * Resolves one reference; a calculator keeps a `tableResolver` instead. Fails with
 * "#NAME?" for an unknown table, "#REF!" for an unknown heading, and "#VALUE!" where
 * the formula's cell stands in no table or outside its rows.
 */
export function tableReferenceRange(
  sheets: readonly WorksheetModel[],
  currentSheet: string | undefined,
  currentCell: string | undefined,
  reference: StructuredReference,
): ReferenceLocation {
  return tableResolver(sheets)(currentSheet, currentCell, reference);
}

/** Reads each table and its headings at most once; the sheets may not change meanwhile. */
export function tableResolver(sheets: readonly WorksheetModel[]): TableResolver {
  let tables: Table[] | undefined;
  return (currentSheet, currentCell, reference) => {
    tables ??= workbookTables(sheets);
    const cell = currentCell === undefined ? undefined : parseCellRef(currentCell);
    const table = referencedTable(tables, currentSheet, cell, reference);
    const columns = referencedColumns(table, reference);
    const [top, bottom] = referencedRows(table.area, reference.selector, cell);
    return {
      sheet: table.sheet.name,
      start: { row: top, col: columns.first },
      end: { row: bottom, col: columns.last },
    };
  };
}

export function workbookTables(sheets: readonly WorksheetModel[]): Table[] {
  return sheets.flatMap((sheet) =>
    (sheet.tables ?? []).map(({ name, ref }) => {
      const area = tableArea(ref);
      let headings: ReadonlyMap<string, number> | undefined;
      return { sheet, name, area, headings: () => (headings ??= readHeadings(sheet, area)) };
    }),
  );
}

function tableArea(ref: string): CellRectangle {
  try {
    return dataRange(ref);
  } catch {
    return failWith("#REF!");
  }
}

function readHeadings(sheet: WorksheetModel, area: CellRectangle) {
  const headings = new Map<string, number>();
  tableColumnNames(sheet, area).forEach((name, at) =>
    headings.set(nameKey(name), area.start.col + at),
  );
  return headings;
}

/**
 * By these, formulas tell the columns of a table apart: the headings. A column has a name of its
 * own also while its heading is empty, stands above another one, or can't be written in formulas.
 */
export function tableColumnNames(sheet: WorksheetModel, { start, end }: CellRectangle): string[] {
  const taken = new Set<string>();
  const headings: { heading: string; isName: boolean }[] = [];
  for (let col = start.col; col <= end.col; col++) {
    const heading = headingText(sheet, start.row, col);
    const isName = !taken.has(nameKey(heading)) && canBeNamed(heading);
    if (isName) taken.add(nameKey(heading));
    headings.push({ heading, isName });
  }
  return headings.map(({ heading, isName }) => (isName ? heading : freeName(heading, taken)));
}

function canBeNamed(heading: string): boolean {
  return !/[\0-\x1f]/.test(heading) && structuredReference(`[${heading}]`)?.first === heading;
}

function freeName(heading: string, taken: Set<string>): string {
  const text = heading.replace(/[[\]#@\0-\x1f]+/g, " ").trim() || "Column";
  let name = text;
  for (let number = 2; taken.has(nameKey(name)); number++) name = `${text}${number}`;
  taken.add(nameKey(name));
  return name;
}

export function headingText(sheet: WorksheetModel, row: number, col: number): string {
  return String(sheet.cells[cellName(row, col)]?.value || "");
}

/** The table of that name or, without a name, the one whose data holds the cell. */
export function referencedTable(
  tables: readonly Table[],
  currentSheet: string | undefined,
  cell: CellPosition | undefined,
  reference: StructuredReference,
): Table {
  const key = nameKey(reference.name);
  const matches = tables.filter(({ name, sheet, area }) =>
    key ? nameKey(name) === key : sheet.name === currentSheet && !!cell && isInData(area, cell),
  );
  const table = matches[0];
  if (!table || matches.length > 1) return failWith(key ? "#NAME?" : "#VALUE!");
  return table;
}

function isInData({ start, end }: CellRectangle, { row, col }: CellPosition): boolean {
  return row > start.row && row <= end.row && col >= start.col && col <= end.col;
}

/** The columns in the sheet. Files write an apostrophe in a heading twice, so both forms are known. */
export function referencedColumns({ headings }: Table, { first, last }: StructuredReference) {
  const columnOf = (heading: string) =>
    headings().get(nameKey(heading)) ?? headings().get(nameKey(heading.replaceAll("''", "'")));
  const from = columnOf(first);
  const to = columnOf(last);
  if (from === undefined || to === undefined || to < from) return failWith("#REF!");
  return { first: from, last: to };
}

export function referencedRows(
  { start, end }: CellRectangle,
  selector: StructuredReference["selector"],
  cell: CellPosition | undefined,
): readonly [top: number, bottom: number] {
  switch (selector) {
    case "data":
      return [start.row + 1, end.row];
    case "all":
      return [start.row, end.row];
    case "headers":
      return [start.row, start.row];
    case "row":
      if (!cell || cell.row <= start.row || cell.row > end.row) return failWith("#VALUE!");
      return [cell.row, cell.row];
  }
}
