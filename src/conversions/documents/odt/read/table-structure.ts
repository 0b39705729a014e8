// Finds the columns and rows of a table, through the groups in which they may stand, and
// places the cells on their grid.

import { elements, type XmlElement } from "../../../../core/office/xml/xml-tree";
import { mostColumns } from "../../../../documents/tables/grid-layout";
import { odtAttributes, odtName } from "../vocabulary";
import type { OdtImportBudget } from "./inline-text";
import { refuseTable } from "./table-styles";

/**
 * The table itself is entered at depth 0, so 32 groups may stand in one another and the 33rd is
 * refused. This also bounds the recursion of `enter`.
 */
const deepestGroup = 32;
const mostRows = 5_000;
/**
 * Bounds the repeats of one cell element as well as its spans.
 */
const mostSpan = 50;
const mostElements = 20_000; // in all tables of a file, like the next two
/**
 * Slots count every place that a row goes through, covered ones too, while cells count only what
 * `place` puts down. A cell with a colspan of 2 and its covered neighbour use two slots and one
 * cell.
 */
const mostSlots = 20_000;
const mostCells = 5_000;

/**
 * `isRepeated` is true for the first of the copies too, since all of them are the same object.
 */
type TableRow = { element: XmlElement; isHeader: boolean; isRepeated: boolean };

/** Columns and rows that repeat are listed as often as they stand in the table. */
type TableStructure = { columns: XmlElement[]; rows: TableRow[] };

/**
 * `column` counts from 0. Repeated cells get one entry each, and these share their `element`.
 */
export type PlacedCell = { element: XmlElement; column: number; colspan: number; rowspan: number };

/** All attributes of an element that may have only these, and no text of its own. */
export function onlyAttributes(element: XmlElement, names: string[]): Map<string, string> {
  // Blanks between child elements pass as formatting of the XML. The child elements themselves are
  // left to the caller to check.
  const given = odtAttributes(element);
  const isText = element.children.some(
    (node) => (node.kind === "text" || node.kind === "cdata") && node.text.trim() !== "",
  );
  // An attribute that isn't listed refuses the table instead of being dropped in silence, as with
  // "table:visibility" on a column.
  if (isText || [...given.keys()].some((name) => !names.includes(name))) refuseTable();
  return given;
}

/** Absent counts are 1. */
function countOf(text: string | undefined, most: number): number {
  // Eight digits at most keep the number exact. "+3" is 3, while "0", "-1" and "2.5" end up as 0
  // and are refused below.
  const count = /^\+?\d{1,8}$/.test(text ?? "1") ? Number(text ?? "1") : 0;
  return count >= 1 && count <= most ? count : refuseTable();
}

/**
 * Walks the groups in document order and lists columns and rows flat in `found`. The counts in
 * `budget` go on from one table to the next, so callers have to pass the same object for all
 * tables of a file.
 */
export function tableStructure(table: XmlElement, budget: OdtImportBudget): TableStructure {
  const found: TableStructure = { columns: [], rows: [] };

  function enter(group: XmlElement, depth: number, isHeader: boolean) {
    if (depth > deepestGroup) refuseTable();
    for (const element of elements(group)) {
      // A repeated row counts once here, because this counts elements of the file. Its copies are
      // bounded in `addRow`.
      if (++budget.tableElements > mostElements) refuseTable();
      const name = odtName(element);
      switch (name) {
        case "table:table-column":
          addColumn(element);
          break;
        case "table:table-row":
          addRow(element, isHeader);
          break;
        case "table:table-columns":
        case "table:table-column-group":
        case "table:table-header-rows":
        case "table:table-rows":
        case "table:table-row-group":
          onlyAttributes(element, []);
          // Once inside header rows, whatever is nested deeper stays a header.
          enter(element, depth + 1, isHeader || name === "table:table-header-rows");
          break;
        case "text:soft-page-break": // where a page ended when the file was saved
          break;
        default:
          refuseTable();
      }
    }
  }

  function addColumn(element: XmlElement) {
    const given = onlyAttributes(element, [
      "table:style-name",
      "table:number-columns-repeated",
      "table:default-cell-style-name",
    ]);
    const repeats = countOf(given.get("table:number-columns-repeated"), mostColumns);
    // The sum is checked before the loop, so that a huge repeat count can't fill the list first.
    if (elements(element).length > 0 || found.columns.length + repeats > mostColumns) refuseTable();
    for (let i = 0; i < repeats; i++) found.columns.push(element);
  }

  function addRow(element: XmlElement, isHeader: boolean) {
    const given = onlyAttributes(element, ["table:style-name", "table:number-rows-repeated"]);
    const repeats = countOf(given.get("table:number-rows-repeated"), mostRows);
    // Headers may only stand at the top. With no row yet, `at(-1)` is undefined and not false, so
    // a first header passes, as does one that follows another header.
    const isLate = isHeader && found.rows.at(-1)?.isHeader === false;
    if (isLate || found.rows.length + repeats > mostRows) refuseTable();
    const row = { element, isHeader, isRepeated: repeats > 1 };
    for (let i = 0; i < repeats; i++) found.rows.push(row);
  }

  enter(table, 0, false);
  if (found.columns.length === 0 || found.rows.length === 0) refuseTable();
  return found;
}

/** The cells of each row, without the places that they cover. */
export function placeCells(
  { columns, rows }: TableStructure,
  budget: OdtImportBudget,
): PlacedCell[][] {
  // A cell in row 1 with a rowspan of 2 sets its columns to 3: they are taken in rows 1 and 2 and
  // free again in row 3.
  const coveredUntil = columns.map(() => 0); // the first row that is free again, by column
  return rows.map((row, rowIndex) => {
    const isFree = (column: number) => coveredUntil[column]! <= rowIndex;
    // No span from above may reach into a repeated row. As its own cells can't span rows either,
    // all copies have the same layout.
    if (row.isRepeated && !columns.every((_, column) => isFree(column))) refuseTable();
    const cells: PlacedCell[] = [];
    let column = 0;

    // Marks the whole area of a cell as taken, but leaves `column` alone: the loop below moves on
    // by one place at a time and expects a covered cell at each further place of the span.
    const place = (element: XmlElement, colspan: number, rowspan: number) => {
      const end = column + colspan;
      if (end > columns.length || rowIndex + rowspan > rows.length) refuseTable();
      for (let at = column; at < end; at++) {
        if (!isFree(at)) refuseTable();
        coveredUntil[at] = rowIndex + rowspan;
      }
      if (++budget.tableCells > mostCells) refuseTable();
      cells.push({ element, column, colspan, rowspan });
    };

    for (const element of elements(row.element)) {
      const { isCovered, repeats, colspan, rowspan } = readCell(element);
      const spans = colspan > 1 || rowspan > 1;
      if ((repeats > 1 && spans) || (row.isRepeated && rowspan > 1)) refuseTable();
      for (let i = 0; i < repeats; i++) {
        // The check of `column` has to come before `isFree`: past the last column that would
        // compare undefined, give false, and let a surplus covered cell pass as covered.
        if (++budget.tableSlots > mostSlots || column >= columns.length) refuseTable();
        if (!isCovered) place(element, colspan, rowspan);
        else if (isFree(column)) refuseTable();
        column += 1;
      }
    }
    // A row has to fill the grid exactly; a short one isn't padded with empty cells.
    return column === columns.length ? cells : refuseTable();
  });
}

function readCell(element: XmlElement) {
  switch (odtName(element)) {
    case "table:covered-table-cell": {
      const given = onlyAttributes(element, ["table:number-columns-repeated", "table:style-name"]);
      // Content under a span would be lost, so it refuses the table.
      if (elements(element).length > 0) refuseTable();
      const repeats = countOf(given.get("table:number-columns-repeated"), mostSpan);
      return { isCovered: true, repeats, colspan: 1, rowspan: 1 };
    }
    case "table:table-cell": {
      const given = onlyAttributes(element, [
        "table:number-columns-repeated",
        "table:number-columns-spanned",
        "table:number-rows-spanned",
        "table:style-name",
        "office:value-type",
      ]);
      // A cell that states no type counts as text. Numbers, dates and the like are refused.
      if ((given.get("office:value-type") ?? "string") !== "string") refuseTable();
      return {
        isCovered: false,
        repeats: countOf(given.get("table:number-columns-repeated"), mostSpan),
        colspan: countOf(given.get("table:number-columns-spanned"), mostSpan),
        rowspan: countOf(given.get("table:number-rows-spanned"), mostSpan),
      };
    }
    default:
      return refuseTable();
  }
}
