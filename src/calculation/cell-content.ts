// What formulas see of a stored cell that has no formula.

import type { ScalarValue } from "../formula/types";
import { failWith, worksheetFailure } from "../formula/values/worksheet-errors";
import { plainNumber } from "../formula/values/worksheet-values";
import { isNumberText } from "../workbook/model/number-text";
import type { WorksheetCell } from "../workbook/model/workbook-model";

/**
 * A cell with neither formula nor value. The Delete key leaves number and boolean
 * cells with the empty text; in other cells the empty text is a value.
 */
export function isBlankCell(cell: WorksheetCell | undefined): boolean {
  if (!cell) return true;
  if (cell.formula) return false;
  const { value, type } = cell;
  return value === undefined || (value === "" && (type === "number" || type === "boolean"));
}

/** Without a formula. Cells of other programs' files say it by their value alone. */
export function holdsNumber({ value, type }: WorksheetCell): boolean {
  if (type !== undefined) return type === "number" && value !== "";
  return typeof value === "number" || (typeof value === "string" && isNumberText(value));
}

/** Fails with the cell's error, or with "#VALUE!" for a number that is none. */
export function storedValue(cell: WorksheetCell | undefined): ScalarValue {
  if (isBlankCell(cell)) return "";
  const value = cell!.value!;
  switch (cell!.type) {
    case "text":
      return value;
    case "error":
      throw worksheetFailure(String(value));
    case "boolean":
      return value === true || value === 1 || value === "1" || value === "true";
    case "number":
      return finite(plainNumber(value));
  }
  return typeof value === "string" && isNumberText(value) ? finite(Number(value)) : value;
}

function finite(number: number): number {
  return Number.isFinite(number) ? number + 0 : failWith("#VALUE!");
}
