// Cells that were cut stay where they are until they are pasted, and are then moved with all
// references to them. They wait as long as what was cut still stands there. The open workbooks
// share one clipboard, so only one of them has such cells.

import type { CellRectangle } from "../../../../formula/cell-address";
import { addresses } from "../../../../formula/cell-area";
import { movableArea, moveCells } from "../../../../workbook/edits/cells/move-cells";
import type { WorkbookModel, WorksheetModel } from "../../../../workbook/model/workbook-model";
import type { OpenWorkbook } from "../open-workbook";

/** The clipboard type under which a cut says that it is still the latest. */
export const cutCellsType = "application/x-tamwick-cut";

export type CutCells = {
  token: string;
  sheetIndex: number;
  selection: string;
  area: CellRectangle;
  /** All of the worksheet. */
  cells: Cells;
};

type Cells = WorksheetModel["cells"];

let owner: OpenWorkbook | null = null;

/** Every key asks whether the cells still wait. */
let latest: { cut: CutCells; cells: Cells; isThere: boolean } | undefined;

/** Gives the token for the clipboard. Fails for cells that can't be moved. */
export function cutSelectedCells(workbook: OpenWorkbook): string {
  const { model, sheet, sheetIndex, selection } = workbook;
  const area = movableArea(model, sheetIndex, selection);
  const token = crypto.randomUUID();
  forgetCutCells();
  owner = workbook;
  workbook.setView({ cutCells: { token, sheetIndex, selection, area, cells: sheet.cells } });
  return token;
}

/** What was cut, in any workbook or in this one, stays. The clipboard still has its values. */
export function forgetCutCells(workbook = owner) {
  if (!owner || workbook !== owner) return;
  owner = null;
  latest = undefined;
  workbook.setView({ cutCells: null });
}

export function waitingCells({ view, model }: OpenWorkbook): CutCells | null {
  const { cutCells: cut } = view;
  const cells = cut && model.sheets[cut.sheetIndex]?.cells;
  if (!cells) return null;
  if (latest?.cut !== cut || latest.cells !== cells)
    latest = { cut, cells, isThere: standsIn(cells, cut) };
  return latest.isThere ? cut : null;
}

function standsIn(cells: Cells, cut: CutCells): boolean {
  if (cells === cut.cells) return true;
  for (const address of addresses(cut.area))
    if (cells[address] !== cut.cells[address]) return false;
  return true;
}

/** Moves the cells of this token, if they still wait. Gives whether they did. */
export function pasteCutCells(workbook: OpenWorkbook, token: string): boolean {
  const cut = owner && waitingCells(owner);
  if (!cut || cut.token !== token) return false;
  if (owner !== workbook) {
    workbook.report("Cells can be moved only within their workbook. Copy them instead.");
    return true;
  }
  const { model: before } = workbook;
  void workbook.queueEdit((model, { sheetIndex, activeCell: cell }) => {
    const moved = moveCells(model, cut, { sheetIndex, cell });
    if (!workbook.isStructureEditable && !hasSameRules(model, moved))
      throw new Error(
        "A rule of this imported workbook uses these cells and can't follow them. Copy them instead.",
      );
    return moved;
  });
  if (workbook.model !== before) forgetCutCells();
  return true;
}

function hasSameRules({ sheets }: WorkbookModel, moved: WorkbookModel): boolean {
  return sheets.every(({ validations, conditionalFormats }, at) => {
    const after = moved.sheets[at]!;
    return after.validations === validations && after.conditionalFormats === conditionalFormats;
  });
}
