// Reads what is typed into a cell, and says what to type for what a cell holds. A leading
// apostrophe makes anything a text.

import { safeZezavavFormula } from "../../../functions/formula-policy";
import { isNumberText } from "../../model/number-text";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { withEnteredCells, withUncheckedCells } from "./entered-cells";
import { emptiedCell } from "./with-cells";

/** Numbers keep their text, so that 1.50 stays what was typed; only `type` makes them numbers. */
export function parseCellInput(text: string, cell?: WorksheetCell): WorksheetCell {
  const rest = emptiedCell(cell);
  if (text === "") return rest;
  if (text.startsWith("=")) {
    const type = cell?.type === "error" ? undefined : cell?.type;
    return { ...rest, value: "", formula: text, ...(type && { type }) };
  }
  if (text.startsWith("'")) return { ...rest, value: text.slice(1), type: "text" };
  const isNumber = isNumberText(text) && Number.isFinite(Number(text));
  return { ...rest, value: text, type: isNumber ? "number" : "text" };
}

/**
 * The text with which a cell is edited. Typed again it gives the same content, except
 * for Booleans and error values, which can't be typed.
 */
export function cellInputText(cell: WorksheetCell = {}): string {
  const { formula, value = "", type } = cell;
  if (formula) return formula;
  const text = String(value);
  const isText = type === "text" || (type === undefined && typeof value === "string");
  if (!isText || text === "") return text;
  const typed = parseCellInput(text);
  const isSame = typed.value === text && (typed.type === "text" || type === undefined);
  return isSame ? text : `'${text}`;
}

/** Types into a cell. Refuses what the validation rule there does not allow. */
export function enterCellText(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  text: string,
): WorkbookModel {
  const cell = parseCellInput(text, model.sheets[sheetIndex]?.cells[address]);
  return withEnteredCells(model, sheetIndex, new Map([[address, cell]]));
}

/**
 * The workbook with a text that is still being typed. No rule is asked yet, and half a
 * formula is a text, so that it can be kept whatever it becomes.
 */
export function withHalfTypedText(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  text: string,
): WorkbookModel {
  const typed = isHalfFormula(text) ? `'${text}` : text;
  const cell = parseCellInput(typed, model.sheets[sheetIndex]?.cells[address]);
  return withUncheckedCells(model, sheetIndex, new Map([[address, cell]]));
}

function isHalfFormula(text: string): boolean {
  if (!text.startsWith("=")) return false;
  try {
    safeZezavavFormula(text);
    return false;
  } catch {
    return true;
  }
}
