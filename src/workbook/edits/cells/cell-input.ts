// Reads what is typed into a cell, and says what to type for what a cell holds. A leading
// apostrophe makes anything a text.

import { safeZezavavFormula } from "../../../functions/formula-policy";
import type { CellFormat, WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { isDateCode, isDayCode } from "../../formats/date-code";
import { formatFromCode, numberFormatCode } from "../../formats/number-format";
import { withEnteredCells, withUncheckedCells } from "./entered-cells";
import { resultCode } from "./result-format";
import { type Typing, typedValue } from "./typed-value";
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
  const { value, code } = typed;
  if (typeof value === "boolean") return { ...rest, value, type: "boolean" };
  const { format: before, ...others } = rest;
  const format = formatFor(code, before);
  return { ...others, ...(Object.keys(format).length > 0 && { format }), value, type: "number" };
}

/** The cell's own stays, unless it would show a date as an amount or an amount as a date. */
function formatFor(code = "General", format: CellFormat = {}): CellFormat {
  const own = numberFormatCode(format);
  const isFitting = own === "General" ? code === own : kindOf(own) === kindOf(code);
  return isFitting ? format : withCode(format, code);
}

function withCode(format: CellFormat, code: string): CellFormat {
  const { numberFormat: _category, formatCode: _code, ...look } = format;
  return code === "General" ? look : { ...look, ...formatFromCode(code) };
}

function kindOf(code: string): "day" | "time" | "amount" {
  if (isDayCode(code)) return "day";
  return isDateCode(code) ? "time" : "amount";
}

/** Types into a cell. Refuses what the validation rule there does not allow. */
export function enterCellText(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  text: string,
): WorkbookModel {
  const before = model.sheets[sheetIndex]?.cells[address];
  const typed = parseCellInput(text, before, model);
  const cell = typed.formula ? withResultFormat(typed, typed.formula) : typed;
  return withEnteredCells(model, sheetIndex, new Map([[address, cell]]));

  /** The format of another formula goes with it. */
  function withResultFormat({ format = {}, ...cell }: WorksheetCell, formula: string) {
    const place = { model, sheetIndex, address };
    const own = numberFormatCode(format);
    const isChosen =
      own !== "General" && !(before?.formula && resultCode(place, before.formula) === own);
    const shown = isChosen ? format : withCode(format, resultCode(place, formula));
    return { ...cell, ...(Object.keys(shown).length > 0 && { format: shown }) };
  }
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
  const cell = parseCellInput(typed, model.sheets[sheetIndex]?.cells[address], model);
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
