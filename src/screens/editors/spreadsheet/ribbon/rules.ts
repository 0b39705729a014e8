// What the controls of the ribbon ask of the open workbook, and what they do to it in more
// than one place.

import { type CellRectangle, parseCellRef } from "../../../../formula/cell-address";
import type { Axis } from "../../../../formula/rewriting/moved-range";
import { formatRange } from "../../../../workbook/edits/cells/format-range";
import { sortRange } from "../../../../workbook/edits/cells/sort-range";
import { hasContent } from "../../../../workbook/edits/cells/with-cells";
import {
  deleteShownRows,
  insertDeleteCells,
} from "../../../../workbook/edits/rows-and-columns/insert-and-delete";
import { cellRange } from "../../../../workbook/edits/selection/cell-range";
import { firstShownCell } from "../../../../workbook/edits/selection/move-selection";
import { setWorksheetPrintSetup } from "../../../../workbook/edits/worksheets/print-settings";
import type { StoredPrintSetup } from "../../../../workbook/model/print-setup";
import type {
  CellFormat,
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../../workbook/model/workbook-model";
import type { RibbonOption } from "../../ribbon/ribbon-fields";
import type { OpenWorkbook, WorkbookEdit } from "../open-workbook";

export function isEditable({ isEditable }: OpenWorkbook): boolean {
  return isEditable;
}

/** Imported workbooks keep the structure of their package. */
export function isStructureEditable({ isStructureEditable }: OpenWorkbook): boolean {
  return isStructureEditable;
}

export function activeCell({ sheet, activeCell }: OpenWorkbook): WorksheetCell {
  return sheet.cells[activeCell] ?? {};
}

export function activeFormat(workbook: OpenWorkbook): CellFormat {
  return { ...workbook.model.defaultFormat, ...activeCell(workbook).format };
}

/** For edits that need nothing but the selected cells. */
export function editSelection(
  edit: (model: WorkbookModel, sheetIndex: number, selection: string) => WorkbookModel,
) {
  return (workbook: OpenWorkbook) =>
    workbook.queueEdit((model, { sheetIndex, selection }) => edit(model, sheetIndex, selection));
}

// ── Look of cells ────────────────────────────────────────────────────────────

/** Every selected cell gets the same changes; those of a toggle follow from the active one. */
export function format(
  workbook: OpenWorkbook,
  patch: CellFormat | ((active: CellFormat) => CellFormat),
): void {
  void workbook.queueEdit((model, { sheetIndex, activeCell, selection }) => {
    const active = model.sheets[sheetIndex]!.cells[activeCell]?.format ?? {};
    const changes = typeof patch === "function" ? patch(active) : patch;
    return formatRange(model, sheetIndex, selection, changes);
  });
  workbook.focusGrid();
}

const commonFonts = ["Arial", "Calibri", "Georgia", "Times New Roman", "Courier New"];

export function fontOptions(workbook: OpenWorkbook): RibbonOption[] {
  const { font } = activeFormat(workbook);
  const fonts = new Set(font ? [font, ...commonFonts] : commonFonts);
  return [...fonts].map((font) => ({ value: font, text: font }));
}

const commonSizes = [8, 9, 10, 11, 12, 14, 16, 18, 24, 36, 48];

export function fontSize(workbook: OpenWorkbook): number {
  return activeFormat(workbook).size ?? 11;
}

export function fontSizeOptions(workbook: OpenWorkbook): RibbonOption[] {
  const sizes = new Set([fontSize(workbook), ...commonSizes]);
  return [...sizes]
    .sort((a, b) => a - b)
    .map((size) => ({ value: String(size), text: String(size) }));
}

// ── Rows and columns ─────────────────────────────────────────────────────────

export function insertLines(workbook: OpenWorkbook, axis: Axis, side: "before" | "after"): void {
  const { firstCell } = workbook;
  const insert: WorkbookEdit = (model, { sheetIndex, selection }) => {
    const { first, next } = selectedLines(selection, axis);
    const at = side === "before" ? first : next;
    const count = next - first;
    return insertDeleteCells(model, sheetIndex, { axis, kind: "insert", at, count });
  };
  void workbook.queueEdit(insert, { activeCell: firstCell, selection: firstCell });
}

/** Rows that the filter hides stay, and the next one that it shows can be deleted right away. */
export function deleteLines(workbook: OpenWorkbook, axis: Axis): void {
  const { firstCell } = workbook;
  const remove: WorkbookEdit = (model, { sheetIndex, selection, read }) => {
    if (axis === "row") return deleteShownRows(model, sheetIndex, selection, read);
    const { first, next } = selectedLines(selection, axis);
    const count = next - first;
    return insertDeleteCells(model, sheetIndex, { axis, kind: "delete", at: first, count });
  };
  void workbook.queueEdit(remove, () => {
    const { sheet, values } = workbook;
    const cell = firstShownCell(sheet, firstCell, 1, values.value) ?? firstCell;
    return { activeCell: cell, selection: cell };
  });
}

function selectedLines(selection: string, axis: Axis) {
  const { start, end } = cellRange(selection);
  return axis === "row"
    ? { first: start.row, next: end.row + 1 }
    : { first: start.col, next: end.col + 1 };
}

// ── Sort ─────────────────────────────────────────────────────────────────────

/** Says when values beside the selection stayed where they were. */
export async function sortSelection(workbook: OpenWorkbook, descending: boolean): Promise<void> {
  if (!workbook.leaveCellEdit()) return;
  const { sheet, view, selectedRange } = workbook;
  const header = view.sortHeading;
  await workbook.submitEdit((model, { sheetIndex, selection }) =>
    sortRange(model, sheetIndex, selection, { descending, header }),
  );
  const { start, end } = selectedRange;
  const sorted = { start: { ...start, row: start.row + (header ? 1 : 0) }, end };
  if (workbook.sheet !== sheet && hasValuesBeside(sheet, sorted))
    workbook.report(
      "Only the selected columns were sorted. What stands beside them may belong to other rows now: undo if they should stay together.",
    );
}

/** Up to the next empty column. Formulas are calculated anew from what stands in their rows. */
function hasValuesBeside({ cells }: WorksheetModel, { start, end }: CellRectangle): boolean {
  const columns = new Map<number, boolean>(); // whether more than formulas stands there
  for (const [address, cell] of Object.entries(cells)) {
    const { row, col } = parseCellRef(address)!;
    if (row >= start.row && row <= end.row && hasContent(cell))
      columns.set(col, columns.get(col) || !cell.formula);
  }
  let [left, right] = [start.col - 1, end.col + 1];
  while (columns.get(left) === false) left -= 1;
  while (columns.get(right) === false) right += 1;
  return columns.has(left) || columns.has(right);
}

// ── Print setup ──────────────────────────────────────────────────────────────

/** False where the file has print settings that only other programs know. */
export function isPrintSetupEditable(workbook: OpenWorkbook): boolean {
  return workbook.isEditable && !workbook.sheet.printLayoutUnsupported?.length;
}

export function changePrintSetup(
  workbook: OpenWorkbook,
  changes: (selection: string) => StoredPrintSetup,
): void {
  void workbook.queueEdit((model, { sheetIndex, selection }) => {
    const { printSetup } = model.sheets[sheetIndex]!;
    return setWorksheetPrintSetup(model, sheetIndex, { ...printSetup, ...changes(selection) });
  });
}
