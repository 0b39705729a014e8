// Puts a choice of a cell's list into the cell: the value itself, and where the cell has no number
// format of its own, the one by which the list showed it.

import { isGeneral } from "../../formats/number-format";
import type { OfferedChoice } from "../../look/list-choices";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { handTypedCell } from "./cell-input";
import { numberFormatOf } from "./copied-cells";
import { withEnteredCells } from "./entered-cells";
import type { Typing } from "./typed-value";
import { emptiedCell } from "./with-cells";

export function enterChoice(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  choice: OfferedChoice,
): WorkbookModel {
  const cell = choiceCell(choice, model.sheets[sheetIndex]?.cells[address], model);
  return withEnteredCells(model, sheetIndex, new Map([[address, cell]]));
}

function choiceCell(
  { item, value, format }: OfferedChoice,
  before: WorksheetCell | undefined,
  typing: Typing,
): WorksheetCell {
  if (typeof value === "string") return { ...emptiedCell(before), value, type: "text" };
  if (value === undefined) return handTypedCell(item, before, typing);
  return {
    ...emptiedCell(before),
    ...(isGeneral(before?.format) &&
      !isGeneral(format) && { format: { ...before?.format, ...numberFormatOf(format) } }),
    value,
    type: typeof value === "number" ? "number" : "boolean",
  };
}
