// What the clipboard knows of cut cells: whose they are, and whether they are still the latest.
// Where they stand is known to the history of their workbook, in which they wait.

import { areaText } from "../../../../formula/cell-area";
import { moveCutCells, noCutCells } from "../../../../workbook/edits/cells/cut-cells";
import { movableArea } from "../../../../workbook/edits/cells/move-cells";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import type { OpenWorkbook } from "../open-workbook";

/** The clipboard type under which a cut gives its token. */
export const cutCellsType = "application/x-tamwick-cut";

/** The open workbooks share one clipboard, so only one of them has such cells. */
let latest: { workbook: OpenWorkbook; token: string } | undefined;

/** Gives the token for the clipboard. Fails for cells that can't be moved. */
export function cutSelectedCells(workbook: OpenWorkbook): string {
  const { model, sheetIndex, selection } = workbook;
  const ref = areaText(movableArea(model, sheetIndex, selection));
  forgetCutCells();
  workbook.setCut({ sheetIndex, ref });
  latest = { workbook, token: crypto.randomUUID() };
  return latest.token;
}

/** What was cut, in any workbook or in this one, stays. */
export function forgetCutCells(workbook = latest?.workbook) {
  if (!workbook || workbook !== latest?.workbook) return;
  latest = undefined;
  workbook.setCut(null);
}

/** Moves the cells of this token, or says why not: their values alone would stand there twice. */
export function pasteCutCells(workbook: OpenWorkbook, token: string) {
  if (latest?.token !== token) return workbook.report(noCutCells);
  if (latest.workbook !== workbook)
    return workbook.report("Cells can be moved only within their workbook. Copy them instead.");
  const { firstCell: cell } = workbook;
  void workbook.queueEdit((model, { sheetIndex }) => {
    const moved = moveCutCells(model, { sheetIndex, cell });
    if (!workbook.isStructureEditable && !hasSameRules(model, moved))
      throw new Error(
        "A rule of this imported workbook uses these cells and can't follow them. Copy them instead.",
      );
    return moved;
  });
}

function hasSameRules({ sheets }: WorkbookModel, moved: WorkbookModel): boolean {
  return sheets.every(({ validations, conditionalFormats }, at) => {
    const after = moved.sheets[at]!;
    return after.validations === validations && after.conditionalFormats === conditionalFormats;
  });
}
