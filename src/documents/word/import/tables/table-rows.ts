// Reads the rows and cells of a table. Word keeps an empty cell in every row that a
// taller cell covers; the model has that cell once, with the number of its rows.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  childrenNamed,
  elements,
  givenAttribute,
  isElement,
  textContent,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type {
  BlockNode,
  CellNode,
  TableAttributes,
  TableRowNode,
} from "../../../model/rich-document";
import { mostColumns } from "../../../tables/grid-layout";
import { sum } from "../../../tables/table-format";
import { saysNothing } from "../says-nothing";
import { childValue, enabled, isWithin, type ImportIssues } from "../word-values";
import { cellBorderMode, modeOfAllCells } from "./table-borders";
import { margins } from "./table-margins";

/**
 * Rows are read from top to bottom, and each one hands the next a map of the merged cells that
 * reach down to it. A continuation finds its origin there by column and raises the `rowspan` of a
 * cell that already stands in an earlier row, so the order of rows can't change. The table's
 * attributes must be read beforehand, as cells are checked against its border look and grid. Parts
 * that the model can't hold are added to `issues`, and reading goes on.
 */
type RowOptions = {
  issues: ImportIssues;
  blocks: (cell: XmlElement) => BlockNode[]; // reads the content of a cell
};

/** A cell that the rows below may continue. */
type Origin = { attrs: { rowspan: number }; column: number; span: number };
type Origins = Map<number, Origin>; // by each column that they cover

const mostRows = 50; // of one cell

export function importWordTableRows(
  table: XmlElement,
  attrs: TableAttributes,
  options: RowOptions,
): TableRowNode[] {
  const rows: TableRowNode[] = [];
  // It is worked out once for the table, since it depends on all its cells and every row needs the
  // answer.
  const hasLinesInCells = modeOfAllCells(table) !== undefined;
  let above: Origins = new Map();
  for (const element of elements(table)) {
    if (isOneOf(element, ["tr"])) {
      const { row, origins } = readRow(element, above, attrs, { ...options, hasLinesInCells });
      rows.push(row);
      // The map is replaced, not added to. A merged cell that this row doesn't continue is gone
      // for the rows below.
      above = origins;
    } else if (!isOneOf(element, ["tblPr", "tblGrid"]))
      options.issues.add(`table content: ${element.local}`);
  }
  return rows;
}

function isOneOf({ namespace, local }: XmlElement, names: readonly string[]): boolean {
  return namespace === NS.word && names.includes(local);
}

function readRow(
  element: XmlElement,
  above: Origins,
  attrs: TableAttributes,
  options: RowOptions & { hasLinesInCells: boolean },
): { row: TableRowNode; origins: Origins } {
  const { issues } = options;
  const format = child(element, NS.word, "trPr");
  for (const part of elements(element))
    if (!isOneOf(part, ["trPr", "tc"])) issues.add(`table row content: ${part.local}`);
  for (const part of elements(format))
    if (!isOneOf(part, ["tblHeader"]) && !saysNothing(part))
      issues.add(`table row formatting: ${part.local}`);

  const isHeader = enabled(child(format, NS.word, "tblHeader"));
  const cells: CellNode[] = [];
  const origins: Origins = new Map();
  let column = 0;
  for (const cell of childrenNamed(element, NS.word, "tc")) {
    const properties = child(cell, NS.word, "tcPr");
    const span = Number(
      child(properties, NS.word, "gridSpan") ? childValue(properties, "gridSpan") : 1,
    );
    if (!isWithin(span, 1, mostColumns) || column + span > mostColumns) {
      issues.add("invalid table spans");
      // The skipped cell doesn't move `column`, so the cells after it are placed as if it weren't
      // there.
      continue;
    }
    // Lines of a cell are acceptable if the cells together decided the table's look, or if this
    // cell's four sides match the look that the table has.
    const hasTableLines =
      options.hasLinesInCells || cellBorderMode(properties) === attrs.wordTableBorderMode;
    checkCellFormat(properties, hasTableLines, issues);
    checkWordTableCellWidth(properties, attrs, { column, span, issues });
    const place = { column, span };
    // This runs before the merge is judged, so the content of a continuation is read too, and its
    // node is then dropped.
    const node = readCell(cell, { isHeader, span }, options);
    // A merge that can't be followed gives false as well. Its cell is then kept as an ordinary
    // one, so its content isn't lost.
    if (!joinsAbove(cell, place, above, origins, issues)) {
      cells.push(node);
      // The origin shares the `attrs` object of the node. That is how later rows can change the
      // `rowspan` of a cell already added; a copy would break this.
      if (childValue(properties, "vMerge") === "restart")
        cover(origins, { attrs: node.attrs, ...place });
    }
    // Continuations count too, as they take up columns of the grid although they add no cell.
    column += span;
  }
  if (attrs.wordTableGrid && column !== attrs.wordTableGrid.length)
    issues.add("table rows differ from their column grid");
  // A header row made up only of continuations would have no cell left to mark as a header.
  if (isHeader && cells.length === 0) issues.add("continuation-only repeated table header");
  return { row: { type: "tableRow", content: cells }, origins };
}

// ── Cells ────────────────────────────────────────────────────────────────────

const knownInCell = ["tcW", "gridSpan", "vAlign", "vMerge", "tcMar"];

function checkCellFormat(
  properties: XmlElement | undefined,
  hasTableLines: boolean,
  issues: ImportIssues,
): void {
  const alignment = child(properties, NS.word, "vAlign");
  if (alignment && childValue(properties, "vAlign") !== "top")
    issues.add("table cell vertical alignment");
  const seen = new Set<string>();
  for (const part of elements(properties)) {
    if (seen.has(part.local)) issues.add("duplicate table cell formatting");
    seen.add(part.local);
    // Borders are known only when they agree with the table's look. Otherwise they are reported,
    // unless they say nothing.
    const isKnown = isOneOf(part, knownInCell) || (hasTableLines && isOneOf(part, ["tcBorders"]));
    if (!isKnown && !saysNothing(part)) issues.add(`table cell formatting: ${part.local}`);
  }
}

/** The model takes the widths of cells from the table's grid. */
function checkWordTableCellWidth(
  properties: XmlElement | undefined,
  { wordTableGrid: grid }: TableAttributes,
  { column, span, issues }: { column: number; span: number; issues: ImportIssues },
): void {
  const element = child(properties, NS.word, "tcW");
  if (!element) return;
  const type = givenAttribute(element, NS.word, "type") ?? "dxa";
  const width = Number(attribute(element, NS.word, "w"));
  // With a grid of 2000, 3000 and 1000, a cell at column 1 with a span of 2 must be exactly 4000
  // wide.
  const isOfGrid =
    type === "dxa" &&
    width > 0 &&
    grid != null &&
    column + span <= grid.length &&
    sum(grid.slice(column, column + span)) === width;
  if (!isOfGrid && !(type === "auto" && width === 0)) issues.add("custom table cell widths");
}

type BuiltCell = CellNode & { attrs: { colspan: number; rowspan: number } };

function readCell(
  cell: XmlElement,
  { isHeader, span }: { isHeader: boolean; span: number },
  { issues, blocks }: RowOptions,
): BuiltCell {
  const content = blocks(cell);
  // Margins are set on the cell only when it has its own.
  const own = margins(child(child(cell, NS.word, "tcPr"), NS.word, "tcMar"), issues);
  return {
    type: isHeader ? "tableHeader" : "tableCell",
    attrs: { colspan: span, rowspan: 1, ...(own ? { wordCellMargins: own } : {}) },
    content: content.length > 0 ? content : [{ type: "paragraph" }],
  };
}

// ── Cells over several rows ──────────────────────────────────────────────────

/** Whether a cell is only the continuation of one above, which then grows by a row. */
function joinsAbove(
  cell: XmlElement,
  { column, span }: { column: number; span: number },
  above: Origins,
  origins: Origins,
  issues: ImportIssues,
): boolean {
  const properties = child(cell, NS.word, "tcPr");
  const merge = child(properties, NS.word, "vMerge");
  // A `vMerge` without a value means "continue". A missing element gives the same mode, so the
  // next line tests for the element itself.
  const mode = childValue(properties, "vMerge") || "continue";
  if (!merge || mode === "restart") return false;
  if (mode !== "continue") {
    issues.add("unsupported vertical table merge");
    return false;
  }
  // The margins of a continuation have no cell to go to, so they are read only to report them.
  if (margins(child(properties, NS.word, "tcMar"), issues))
    issues.add("cell margins on a vertical merge continuation");
  const origin = above.get(column);
  // An origin is entered under each column it covers, so finding one isn't enough. For an origin
  // at column 2 with a span of 2, a continuation at column 3 finds it but doesn't start where it
  // starts.
  const fits = origin?.column === column && origin.span === span;
  if (!fits || origin.attrs.rowspan >= mostRows || !isEmptyCell(cell)) {
    issues.add("invalid or nonempty vertical table merge");
    return false;
  }
  origin.attrs.rowspan += 1;
  // Entering the same origin for this row lets the next row continue it in turn.
  cover(origins, origin);
  return true;
}

/**
 * An origin at column 2 with a span of 2 is entered under 2 and 3.
 */
function cover(origins: Origins, origin: Origin): void {
  for (let column = origin.column; column < origin.column + origin.span; column += 1)
    origins.set(column, origin);
}

/** What other programs say of the look of text that isn't there. */
const looksOfText = ["pStyle", "widowControl", "bidi", "spacing", "ind", "jc", "rPr"];

function isEmptyCell(cell: XmlElement): boolean {
  // Exactly one paragraph may remain beside the cell's properties. A second one counts as content,
  // even if it is empty.
  const [paragraph, ...others] = elements(cell).filter((part) => !isOneOf(part, ["tcPr"]));
  // Runs may hold nothing but `rPr`, so a break or a picture makes the cell nonempty although it
  // has no text. This matters because the node of a joined cell is thrown away.
  return (
    isElement(paragraph, NS.word, "p") &&
    others.length === 0 &&
    elements(paragraph).every(
      (part) =>
        (isElement(part, NS.word, "pPr") && isAllOf(part, looksOfText)) ||
        (isElement(part, NS.word, "r") && isAllOf(part, ["rPr"])),
    ) &&
    textContent(paragraph).trim() === ""
  );
}

const isAllOf = (parent: XmlElement, names: readonly string[]) =>
  elements(parent).every((part) => isOneOf(part, names));
