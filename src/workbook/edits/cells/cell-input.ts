// Reads what is typed into a cell. A leading apostrophe makes anything a text.

import { safeZezavavFormula } from "../../../functions/formula-policy";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { formatFromCode, isGeneral, isPercentFormat } from "../../formats/number-format";
import { withEnteredCells, withUncheckedCells } from "./entered-cells";
import { type TypedValue, type Typing, typedValue } from "./typed-value";
import { emptiedCell } from "./with-cells";

export function parseCellInput(text: string, cell?: WorksheetCell, typing?: Typing): WorksheetCell {
  const rest = emptiedCell(cell);
  if (text === "") return rest;
  if (text.startsWith("=")) {
    const type = cell?.type === "error" ? undefined : cell?.type;
    return { ...rest, value: "", formula: text, ...(type && { type }) };
  }
  if (text.startsWith("'")) return { ...rest, value: text.slice(1), type: "text" };
  const typed = rest.format?.numberFormat === "text" ? undefined : typedValue(text, typing);
  if (!typed) return { ...rest, value: text, type: "text" };
  return cellWithValue(cell, typed);
}

/** The number format of a cell stays, whatever comes into it. One without gets that of the value. */
export function cellWithValue(
  cell: WorksheetCell | undefined,
  { value, code }: TypedValue,
): WorksheetCell {
  const rest = emptiedCell(cell);
  const format = code && isGeneral(rest.format) && { ...rest.format, ...formatFromCode(code) };
  const type = typeof value === "boolean" ? "boolean" : "number";
  return { ...rest, ...(format && { format }), value, type };
}

/** Types into a cell. Refuses what the validation rule there does not allow. */
export function enterCellText(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  text: string,
): WorkbookModel {
  return withEnteredCells(model, sheetIndex, typedCell(model, sheetIndex, address, text));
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
  return withUncheckedCells(model, sheetIndex, typedCell(model, sheetIndex, address, typed));
}

function typedCell(model: WorkbookModel, sheetIndex: number, address: string, text: string) {
  const before = model.sheets[sheetIndex]?.cells[address];
  return new Map([[address, handTypedCell(text, before, model)]]);
}

/** Nobody types the percent sign again where the cell shows it: 19 and 0.19 are both 19%. */
function handTypedCell(
  text: string,
  before: WorksheetCell | undefined,
  typing: Typing,
): WorksheetCell {
  const isPercent =
    isPercentFormat(before?.format) &&
    Math.abs(Number(typedValue(text, typing)?.value)) >= 1 &&
    typedValue(`${text}%`, typing);
  return parseCellInput(isPercent ? `${text}%` : text, before, typing);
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
