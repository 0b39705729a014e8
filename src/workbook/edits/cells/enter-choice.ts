// Puts a choice of a cell's list into the cell, as if it had been typed there.

import type { OfferedChoice } from "../../look/list-choices";
import type { WorkbookModel } from "../../model/workbook-model";
import { enterCellText } from "./cell-input";
import { cellInputText } from "./cell-input-text";

export function enterChoice(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  { item, source }: OfferedChoice,
): WorkbookModel {
  return enterCellText(model, sheetIndex, address, source ? cellInputText(source, model) : item);
}
