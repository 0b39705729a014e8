// The format of a cell into which a number was typed. Its own stays, unless that would show something
// else than was typed: an amount as a date, euros as dollars. One that came with 1,250 also gets the
// decimals of 1250.4; whoever chose it wants to see whole numbers.

import { serialDateParts } from "../../../functions/dates/date-serials";
import { isDateCode, isDayCode, showsHours } from "../../formats/date-code";
import { formatFromCode, isTruthCode, numberFormatCode } from "../../formats/number-format";
import { codeWithoutLoss } from "../../look/code-without-loss";
import { unitOf } from "../../look/result-code";
import type { CellFormat, WorksheetCell } from "../../model/workbook-model";
import type { TypedValue } from "./typed-value";

const general = "General";

export function typedFormat(
  { value, code = general }: TypedValue,
  before: WorksheetCell = {},
  date1904 = false,
): CellFormat {
  const { format = {} } = before;
  const own = numberFormatCode(format);
  const isFitting =
    own !== general && !isTruthCode(own) && kindOf(own) === kindOf(code) && hasUnitOf(own, code);
  const number = Number(value);
  if (isFitting && code === general && !cameWithValue(own, before)) return format;
  const shown = isFitting ? codeWithoutLoss(own, number) : withCentury(code, number, date1904);
  if (shown === own) return format;
  const { numberFormat: _category, formatCode: _code, ...look } = format;
  if (shown === general) return look;
  const given = formatFromCode(shown);
  // Each country has its own way to write the usual date, with more digits than were typed.
  const isUsualDate = given.numberFormat === "date" || given.numberFormat === "datetime";
  return { ...look, ...(isUsualDate ? { numberFormat: "custom", formatCode: shown } : given) };
}

/** Amounts are kept as numbers, plain numbers as their text. 1,250, $5 and 12% bring a format, 900 none. */
function cameWithValue(code: string, { value, formula }: WorksheetCell): boolean {
  if (formula || typeof value !== "number" || codeWithoutLoss(code, value) !== code) return false;
  return /[^#,0.]/.test(code) || (code.startsWith("#,##0") && Math.abs(value) >= 1000);
}

/** Two digits mean 1930 rather than 2030, and the cell tells so. */
function withCentury(code: string, number: number, date1904: boolean): string {
  const hasShortYear = isDayCode(code) && /(^|[^y])yy($|[^y])/.test(code);
  return hasShortYear && serialDateParts(number, date1904).year < 2000
    ? code.replace("yy", "yyyy")
    : code;
}

function kindOf(code: string): string {
  if (!isDateCode(code)) return "amount";
  if (!isDayCode(code)) return "time";
  return showsHours(code) ? "moment" : "day";
}

/** What is typed without a unit has that of its cell. */
function hasUnitOf(own: string, code: string): boolean {
  const unit = unitOf(code);
  return !unit || unitOf(own) === unit;
}
