// Changes how a worksheet is printed.

import { dataRange, getColName } from "../../../formula/cell-address";
import type { StoredPrintSetup } from "../../model/print-setup";
import type { WorkbookModel } from "../../model/workbook-model";
import { worksheetPrintSetup } from "../../print/print-setup";
import { withSheet } from "../with-sheet";

/** Replaces all settings; those that are missing take their defaults. */
export function setWorksheetPrintSetup(
  model: WorkbookModel,
  sheetIndex: number,
  setup: StoredPrintSetup,
): WorkbookModel {
  return withSheet(model, sheetIndex, (sheet) => ({
    ...sheet,
    printSetup: worksheetPrintSetup(setup),
  }));
}

/** The active cell's row or column starts a new page. Pages are then no longer fitted. */
export function insertPageBreak(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  kind: "row" | "column",
): WorkbookModel {
  return withSheet(model, sheetIndex, (sheet) => {
    const setup = worksheetPrintSetup(sheet.printSetup);
    const { row, col } = dataRange(address).start;
    if (kind !== "row" && kind !== "column") throw new Error("Choose a row or column page break.");
    if ((kind === "row" ? row : col) === 0)
      throw new Error("Choose a row or column after the first one.");
    const breaks =
      kind === "row"
        ? { rowBreaks: [...setup.rowBreaks, row + 1] }
        : { columnBreaks: [...setup.columnBreaks, getColName(col)] };
    const scaling = { ...setup.scaling, mode: "percent" as const };
    return { ...sheet, printSetup: worksheetPrintSetup({ ...setup, ...breaks, scaling }) };
  });
}
