// Puts a choice of a cell's list into the cell. Nobody types it, so 5 is 5 also where the cell shows a
// percent sign.

import type { OfferedChoice } from "../../look/list-choices";
import type { WorkbookModel } from "../../model/workbook-model";
import { cellWithValue, parseCellInput } from "./cell-input";
import { withEnteredCells } from "./entered-cells";

export function enterChoice(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  entry: OfferedChoice["entry"],
): WorkbookModel {
  const before = model.sheets[sheetIndex]?.cells[address];
  const cell =
    typeof entry === "string" ? parseCellInput(entry, before, model) : cellWithValue(before, entry);
  return withEnteredCells(model, sheetIndex, new Map([[address, cell]]));
}
