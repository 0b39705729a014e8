// Row heights, default sizes, merged cells and the frozen row of a worksheet part.

import { cellAddress, columnLetters } from "../../../core/model/cell-address";
import { sameValue } from "../../../core/model/same-value";
import { NS, setChild } from "../../../core/office/office-xml";
import { ensureChild } from "../../../core/office/xml/ensure-child";
import {
  append,
  attribute,
  child,
  childrenNamed,
  createElement,
  insertBefore,
  removeAttribute,
  removeNode,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { WorksheetModel } from "../../model/workbook-model";
import { usualRowHeight } from "../import/sheet/sheet-layout";
import { worksheetOrder, type WorksheetElement } from "../worksheet-order";
import type { SheetRows } from "./sheet-rows";

/** The child of a worksheet's root, created at its place where there is none. */
export function worksheetChild(worksheet: XmlElement, name: WorksheetElement): XmlElement {
  // The schema fixes the sequence of a worksheet's children, so a new one can't simply go at the
  // end. worksheetOrder gives it its place.
  return ensureChild(worksheet, NS.sheet, name, {}, worksheetOrder);
}

/**
 * Row numbers as text, since object keys are strings. A missing key means that the row has no
 * height of its own.
 */
type Heights = Readonly<Record<string, number>>;

/**
 * Goes through the rows of both records and touches only those whose height differs. With before
 * {2: 20, 3: 15} and after {3: 15, 5: 30}, row 2 loses its height, row 3 is skipped and row 5 gets
 * 30.
 */
export function patchRowHeights(rows: SheetRows, before: Heights = {}, after: Heights = {}): void {
  for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
    const height = after[key];
    if (before[key] === height) continue;
    const number = Number(key);
    // A row is created only to carry a height, as there is nothing to clear in an absent one.
    // Created rows reach the tree in placeAdditions, so heights have to be patched before that
    // call.
    const row = rows.row(number) ?? (height === undefined ? undefined : rows.addRow(number));
    if (!row) continue;
    if (height === undefined) {
      removeAttribute(row, "", "ht");
      removeAttribute(row, "", "customHeight");
    } else {
      // Both attributes go together: customHeight tells programs that the height was set by hand
      // and shouldn't be fitted to the content.
      setAttribute(row, "", "ht", height);
      setAttribute(row, "", "customHeight", "1");
    }
  }
}

export function patchDefaultSizes(
  worksheet: XmlElement,
  before: WorksheetModel,
  after: WorksheetModel,
): void {
  const fields = ["defaultRowHeight", "defaultColumnWidth", "defaultRowHeightManual"] as const;
  // Leaving here keeps an unchanged worksheet from getting a sheetFormatPr that it never had.
  if (fields.every((field) => before[field] === after[field])) return;
  const { defaultRowHeight, defaultColumnWidth, defaultRowHeightManual } = after;
  const format = worksheetChild(worksheet, "sheetFormatPr");
  // The schema requires defaultRowHeight, so an element created for a column width alone still
  // needs one.
  if (defaultRowHeight !== undefined)
    setAttribute(format, "", "defaultRowHeight", defaultRowHeight);
  else if (attribute(format, "", "defaultRowHeight") === "")
    setAttribute(format, "", "defaultRowHeight", usualRowHeight); // no program reads it without
  if (defaultRowHeightManual) setAttribute(format, "", "customHeight", "1");
  else removeAttribute(format, "", "customHeight");
  if (defaultColumnWidth !== undefined)
    setAttribute(format, "", "defaultColWidth", defaultColumnWidth);
}

export function patchMerges(
  worksheet: XmlElement,
  before: WorksheetModel,
  after: WorksheetModel,
): void {
  const merges = after.merges || [];
  // A missing list and an empty one count as the same.
  if (sameValue(before.merges || [], merges)) return;
  // The list is rebuilt as a whole. It is removed even where no merges are left, because a
  // mergeCells without entries isn't valid.
  for (const old of childrenNamed(worksheet, NS.sheet, "mergeCells")) removeNode(old);
  if (merges.length === 0) return;
  const list = worksheetChild(worksheet, "mergeCells");
  setAttribute(list, "", "count", merges.length);
  append(list, ...merges.map((ref) => createElement(NS.sheet, "mergeCell", { ref })));
}

export function patchFrozenRow(
  worksheet: XmlElement,
  before: WorksheetModel,
  after: WorksheetModel,
): void {
  // The negations make undefined and false equal, so only a real switch gets past this line.
  if (!before.freezeTopRow === !after.freezeTopRow) return;
  const view = setChild(worksheetChild(worksheet, "sheetViews"), NS.sheet, "sheetView", {
    workbookViewId: "0",
  });
  // Goes before the new pane is built, so that the view has one pane at most and children[0] below
  // isn't the old one.
  const pane = child(view, NS.sheet, "pane");
  if (pane) removeNode(pane);
  if (after.freezeTopRow) {
    // In a frozen pane ySplit counts rows: one stays above, and A2 is the first cell of the part
    // that scrolls. The pane goes in front, as the schema wants it before the selections.
    const frozen = { ySplit: 1, topLeftCell: "A2", activePane: "bottomLeft", state: "frozen" };
    insertBefore(view, createElement(NS.sheet, "pane", frozen), view.children[0]);
    // In a view that was scrolled, the row at its top would freeze in place of the first.
    removeAttribute(view, "", "topLeftCell");
  } else
    for (const selection of childrenNamed(view, NS.sheet, "selection"))
      if (attribute(selection, "", "pane")) removeNode(selection);
}

/** The used range, which is only a help for readers. Always from A1. */
export function patchDimension(worksheet: XmlElement, rows: SheetRows): void {
  // Counts the cells in the map of SheetRows, which has added cells at once and no longer has
  // removed ones. It may therefore run before placeAdditions, but not before the last cell is
  // added or removed.
  const dimension = child(worksheet, NS.sheet, "dimension");
  if (!dimension) return;
  let [lastRow, lastColumn] = [0, 0];
  for (const address of rows.cells.keys()) {
    const { row, col } = cellAddress(address);
    // Row and column are kept apart, since the lowest cell needn't be the rightmost: D1 and B3
    // together give A1:D3.
    lastRow = Math.max(lastRow, row);
    lastColumn = Math.max(lastColumn, col);
  }
  // Without cells lastRow is still 0, and the range becomes A1 alone.
  const used = lastRow ? `A1:${columnLetters(lastColumn)}${lastRow}` : "A1";
  setAttribute(dimension, "", "ref", used);
}
