// The values that files hold beside formulas: not every program calculates before it
// shows a workbook.

import type { WorksheetEngine } from "../../formula/types";
import { isWorksheetError, knownError } from "../../formula/values/worksheet-error-codes";
import { valueText } from "../analysis/value-text";
import { elementText, flag } from "./own/worksheet-markup";

/** `type` is that of the cell's `t` attribute, empty for numbers and where there is no value. */
export type CellContent = { type: string; value?: string };

/**
 * Bytes left for texts that formulas give. A short formula can give a very long text, and
 * a file must not grow too large for what programs calculate anyway.
 */
export type ResultRoom = { roomForResults: number };
export const mostResultText = 2 * 1024 * 1024;

export function formulaResult(
  engine: WorksheetEngine,
  formula: string,
  address: string,
  room: ResultRoom,
): CellContent {
  const { value, error } = engine.evaluateResult(formula, address);
  if (Number.isFinite(value)) return { type: "", value: String(value) };
  if (typeof value === "boolean") return { type: "b", value: flag(value) };
  const known = error && knownError(value);
  if (isWorksheetError(known)) return { type: "e", value: known };
  const text = valueText(value);
  const size = Buffer.byteLength(elementText(text));
  if (size > room.roomForResults) return { type: "" };
  room.roomForResults -= size;
  return { type: "str", value: text };
}
