// Cells that were cut wait where they are until they are pasted. While an edit is made in between,
// their place is a part of their worksheet as merges are, so that it moves with the cells.

import {
  type CellRectangle,
  cellName,
  dataRange,
  parseCellRef,
} from "../../../formula/cell-address";
import { isSameSize, isWithin } from "../../../formula/cell-area";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { withSheet } from "../with-sheet";
import { moveCells } from "./move-cells";
import type { ChangedCells } from "./with-cells";

/** Nobody else stores this place: it belongs to the screen. */
export type CutCells = { readonly sheetIndex: number; readonly ref: string };

export const noCutCells =
  "What was cut is not waiting any more. Cut or copy it again, or undo what you did since.";

/** Cells that were deleted or hold something else after the edit are no longer the cut ones. */
export function editAroundCut(
  model: WorkbookModel,
  cut: CutCells | undefined,
  edit: (model: WorkbookModel) => WorkbookModel,
): { model: WorkbookModel; cut?: CutCells } {
  if (!cut) return { model: edit(model) };
  const before = model.sheets[cut.sheetIndex]!;
  const marked = { ...before, cutCells: cut.ref };
  const edited = edit({ ...model, sheets: model.sheets.with(cut.sheetIndex, marked) });
  const sheetIndex = edited.sheets.findIndex(({ cutCells }) => cutCells);
  if (sheetIndex < 0) return { model: edited };
  const after = edited.sheets[sheetIndex]!;
  const ref = after.cutCells!;
  return {
    model: withSheet(edited, sheetIndex, () => (after === marked ? before : withoutMark(after))),
    ...(holdsTheSame(before, cut.ref, after, ref) && { cut: { sheetIndex, ref } }),
  };
}

/** Inside `editAroundCut`. `cell` becomes the new place of the first one. */
export function moveCutCells(
  model: WorkbookModel,
  to: { sheetIndex: number; cell: string },
): WorkbookModel {
  const sheetIndex = model.sheets.findIndex(({ cutCells }) => cutCells);
  const selection = model.sheets[sheetIndex]?.cutCells;
  if (!selection) throw new Error(noCutCells);
  return moveCells(withSheet(model, sheetIndex, withoutMark), { sheetIndex, selection }, to);
}

/** What people enter among cut cells stays there, and the others with it. */
export function withoutEnteredCut(
  model: WorkbookModel,
  sheetIndex: number,
  entered: ChangedCells,
): WorkbookModel {
  const { cutCells } = model.sheets[sheetIndex]!;
  if (!cutCells) return model;
  const area = dataRange(cutCells);
  const isAmong = [...entered.keys()].some((address) => isWithin(area, parseCellRef(address)!));
  return isAmong ? withSheet(model, sheetIndex, withoutMark) : model;
}

function withoutMark({ cutCells: _, ...sheet }: WorksheetModel): WorksheetModel {
  return sheet;
}

/** An area gets another size only with whole rows or columns, which change no contents. */
function holdsTheSame(
  before: WorksheetModel,
  oldRef: string,
  after: WorksheetModel,
  ref: string,
): boolean {
  const [oldArea, area] = [dataRange(oldRef), dataRange(ref)];
  if (!isSameSize(oldArea, area)) return true;
  return standsIn(before, oldArea, after, area) && standsIn(after, area, before, oldArea);
}

/** Whether all contents of an area are at the same places of the other one. */
function standsIn(
  { cells }: WorksheetModel,
  area: CellRectangle,
  other: WorksheetModel,
  { start }: CellRectangle,
): boolean {
  const [down, right] = [start.row - area.start.row, start.col - area.start.col];
  for (const address in cells) {
    const { row, col } = parseCellRef(address)!;
    if (!isWithin(area, { row, col })) continue;
    if (content(cells[address]) !== content(other.cells[cellName(row + down, col + right)]))
      return false;
  }
  return true;
}

/** Formulas follow the cells that they read, and so get other texts. */
function content({ formula, value = "" }: WorksheetCell = {}) {
  return formula ? "=" : value;
}
