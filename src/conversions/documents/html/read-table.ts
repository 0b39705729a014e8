// Reads a table of a web page with its column grid. It comes out exactly as it was
// meant, or the page is refused.

import type {
  BlockNode,
  CellAttributes,
  CellNode,
  TableAttributes,
  TableNode,
  TableWidth,
} from "../../../documents/model/rich-document";
import { parseDocumentCellPadding } from "../../../documents/tables/cell-padding";
import { documentTableGridFromProportions } from "../../../documents/tables/column-widths";
import { documentTableGridLayout, mostColumns } from "../../../documents/tables/grid-layout";
import { sum, widestTable } from "../../../documents/tables/table-format";
import { htmlAttribute, type HtmlElement } from "../../parse-html";
import { countOf, refuseTable, styleOf, widthOf } from "./table-style";

/**
 * The outermost table has depth 0, so seventeen can stand inside each other.
 */
const deepestTable = 16; // tables around it
const mostRows = 5_000;
const mostCells = 5_000; // in all tables of a page
/**
 * A cell over two columns is one cell but takes two places, and a cell that reaches down takes
 * places in each row it covers.
 */
const mostSlots = 20_000; // places in their grids

/** Where a table stands: the width it may take, and how many tables are around it. */
export type TablePlace = { availableTwips: number; depth: number };

/**
 * Handed in by the page reader. A table inside a cell comes back through it to the same table
 * reader, one level deeper.
 */
type ReadBlocks = (cell: HtmlElement, place: TablePlace) => BlockNode[];

type Row = {
  /**
   * With a head of one row and a body of two, `groupEnd` is 1 for the first row and 3 for the
   * others.
   */
  element: HtmlElement;
  groupEnd: number; // the first row behind its head, body or foot
};

/**
 * `column` counts from 0 and allows for cells that reach down from earlier rows, so it can be
 * higher than the cell's position in its row.
 */
type PlacedCell = { element: HtmlElement; column: number; colspan: number; rowspan: number };

/** A reader for all tables of one page. */
export function htmlTableReader() {
  // Shared by all calls of the returned function, nested tables included. A new reader for each
  // table would start the limits afresh.
  const budget = { cells: 0, slots: 0 };
  return (element: HtmlElement, readBlocks: ReadBlocks, place: TablePlace): TableNode =>
    readTable(element, readBlocks, place, budget);
}

/**
 * The order matters: cells are placed first, which gives the number of columns, then the widths
 * are worked out, and only then is the content read, because tables in a cell are fitted to the
 * columns it spans.
 */
function readTable(
  element: HtmlElement,
  readBlocks: ReadBlocks,
  { availableTwips, depth }: TablePlace,
  budget: { cells: number; slots: number },
): TableNode {
  if (element.name !== "table" || depth > deepestTable || !isTextWidth(availableTwips))
    refuseTable();
  const { columns, rows } = partsOf(element);
  const { width, ...look } = lookOf(element);
  const grid = placeCells(rows, budget);
  // In twips: 450 points give 9000, and 50 percent of 9360 gives 4680.
  const total = Math.round(
    width.kind === "points" ? width.value * 20 : (availableTwips * width.value) / 100,
  );
  const widths = documentTableGridFromProportions(proportions(columns, grid.columns), total);

  const readCell = (cell: PlacedCell): CellNode => {
    // A cell over two columns of 3120 offers 6240 to the tables in it.
    const available = sum(widths.slice(cell.column, cell.column + cell.colspan));
    const content = readBlocks(cell.element, { availableTwips: available, depth: depth + 1 });
    // A cell that holds nothing still gets an empty paragraph.
    return {
      type: cell.element.name === "th" ? "tableHeader" : "tableCell",
      attrs: cellAttributes(cell),
      content: content.length > 0 ? content : [{ type: "paragraph" }],
    };
  };
  const table: TableNode = {
    type: "table",
    attrs: { wordTableGrid: widths, wordTableWidth: width, ...look },
    content: grid.rows.map((cells) => ({ type: "tableRow", content: cells.map(readCell) })),
  };
  // The result is dropped; the call is there to throw when the rows don't fill the grid, which can
  // be told only once the table is complete.
  documentTableGridLayout(table);
  return table;
}

function isTextWidth(twips: number): boolean {
  return Number.isInteger(twips) && twips >= 1 && twips <= widestTable;
}

/** The elements below another one, without those that never show. */
function elementsIn(element: HtmlElement): HtmlElement[] {
  // Text and comments are passed over too, so line ends between rows and cells don't matter.
  return element.children.filter(
    (node) => node.kind === "element" && node.name !== "script" && node.name !== "template",
  ) as HtmlElement[];
}

function partsOf(table: HtmlElement): { columns: HtmlElement[]; rows: Row[] } {
  const columns: HtmlElement[] = [];
  const rows: Row[] = [];
  for (const part of elementsIn(table)) {
    const inner = elementsIn(part);
    switch (part.name) {
      case "colgroup":
        if (inner.some(({ name }) => name !== "col")) refuseTable();
        // A group without columns of its own stands for them itself, with its own width and span.
        columns.push(...(inner.length > 0 ? inner : [part]));
        break;
      case "thead":
      case "tbody":
      case "tfoot": {
        if (inner.some(({ name }) => name !== "tr")) refuseTable();
        // Taken before the rows are added, while `rows.length` is still the index of the group's
        // first row.
        const groupEnd = rows.length + inner.length;
        for (const element of inner) rows.push({ element, groupEnd });
        break;
      }
      default:
        // A caption ends up here, since the table has no place for it.
        refuseTable();
    }
  }
  if (rows.length < 1 || rows.length > mostRows) refuseTable();
  return { columns, rows };
}

function lookOf(table: HtmlElement): TableAttributes & { width: TableWidth } {
  const style = styleOf(table);
  const layout = style.get("table-layout") ?? "auto";
  if (layout !== "fixed" && layout !== "auto") refuseTable();
  if ((style.get("writing-mode") ?? "horizontal-tb") !== "horizontal-tb") refuseTable();
  return {
    width: widthOf(table, style) ?? { kind: "percent", value: 100 },
    wordTableAutoFit: layout === "auto",
    wordTableBorderMode: borderMode(style.get("--word-table-border")),
  };
}

/** Our own exports name the border in a property of their own. */
function borderMode(border: string | undefined): TableAttributes["wordTableBorderMode"] {
  // Only these two exact texts count. Whatever else is stated, or nothing, gives the usual border.
  if (border === "none") return "none";
  return border === "0.5pt solid #000000" ? "single-black" : "single-auto";
}

/** Gives each cell the first free column, and fails where two would share a place. */
function placeCells(
  rows: Row[],
  budget: { cells: number; slots: number },
): { columns: number; rows: PlacedCell[][] } {
  // A cell in row 0 with a rowspan of 2 sets its columns to 2, so row 1 skips them and row 2 finds
  // them free.
  const coveredUntil = new Array<number>(mostColumns).fill(0); // the first free row of each column
  let columns = 0;
  const placed = rows.map(({ element: row, groupEnd }, rowIndex) => {
    let column = 0;
    const cells = elementsIn(row).map((element): PlacedCell => {
      if (element.name !== "td" && element.name !== "th") refuseTable();
      // Behind the last column the value is undefined, which compares as false and ends the loop;
      // the check of `end` then refuses the cell.
      while (coveredUntil[column]! > rowIndex) column += 1;
      const colspan = countOf(element, "colspan", mostColumns);
      const rowspan = rowspanOf(element, groupEnd - rowIndex);
      const end = column + colspan;
      if (end > mostColumns || rowIndex + rowspan > groupEnd) refuseTable();
      // Only the first column is known to be free. In `<tr><td><td rowspan=2><tr><td colspan=2>`
      // the last cell starts in column 0 but would run into the one that reaches down in column 1.
      if (coveredUntil.slice(column, end).some((free) => free > rowIndex)) refuseTable();
      budget.cells += 1;
      if (budget.cells > mostCells) refuseTable();
      coveredUntil.fill(rowIndex + rowspan, column, end);
      column = end;
      // `column` has already moved on to the next cell, so the start is counted back from `end`.
      return { element, column: end - colspan, colspan, rowspan };
    });
    // Counts up to the last covered column, so cells from earlier rows that reach into this one
    // are included even if it has no cells itself.
    const width = coveredUntil.findLastIndex((free) => free > rowIndex) + 1;
    columns = Math.max(columns, width);
    budget.slots += width;
    if (budget.slots > mostSlots) refuseTable();
    return cells;
  });
  if (columns === 0) refuseTable();
  return { columns, rows: placed };
}

/** Zero means down to the last row of the head, body or foot. */
function rowspanOf(cell: HtmlElement, rowsLeft: number): number {
  // Rows are held to the same limit as columns, also where zero stands for all that are left.
  if (htmlAttribute(cell, "rowspan") !== "0") return countOf(cell, "rowspan", mostColumns);
  return rowsLeft <= mostColumns ? rowsLeft : refuseTable();
}

/** How the columns share the table's width. Given widths must cover all of them. */
function proportions(specified: HtmlElement[], columns: number): number[] {
  // Shares such as `1*` and `3*` become 1 and 3. A column without one adds nothing, so the list
  // comes out too short and the widths are tried instead.
  const shares = specified.flatMap((column) => {
    const [, share] = /^(\d{1,6})\*$/.exec(htmlAttribute(column, "width") ?? "") ?? [];
    const repeats = countOf(column, "span", mostColumns);
    return Number(share) > 0 ? new Array<number>(repeats).fill(Number(share)) : [];
  });
  if (shares.length === columns) return shares;
  const given = specified.map((column) => widthOf(column, styleOf(column)));
  // Also the case when the table names no columns at all: they share the width equally.
  if (given.every((width) => width === undefined)) return new Array<number>(columns).fill(1);
  // Once one column has a width, another without one refuses the table. A width with a span of 2
  // is entered twice.
  const widths = specified.flatMap((column, i) =>
    new Array<TableWidth>(countOf(column, "span", mostColumns)).fill(given[i] ?? refuseTable()),
  );
  const { kind } = widths[0]!;
  const values = widths.map(({ value }) => value);
  if (widths.length !== columns || widths.some((width) => width.kind !== kind)) refuseTable();
  // Leaves room for rounding: three times 33.333 passes, while 25 and 70 are refused.
  if (kind === "percent" && Math.abs(sum(values) - 100) > 0.01) refuseTable();
  return values;
}

function cellAttributes({ element, colspan, rowspan }: PlacedCell): CellAttributes {
  // Reading the style also refuses a cell whose declarations contradict each other, even in
  // properties that are not used, such as two different colors.
  const margins = parseDocumentCellPadding(styleOf(element));
  return { colspan, rowspan, ...(margins ? { wordCellMargins: margins } : {}) };
}
