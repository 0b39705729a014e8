// The format of a cell into which a number was typed. Its own stays unless it would show something else:
// dollars for euros, or 8% for 7.5%.

import { isSameNumber } from "../../../formula/values/same-number";
import { isDateCode, isDayCode } from "../../formats/date-code";
import { formatCellValue } from "../../formats/format-cell-value";
import { localSpelling } from "../../formats/local-spelling";
import { formatFromCode, isTruthCode, numberFormatCode } from "../../formats/number-format";
import type { CellFormat } from "../../model/workbook-model";
import { type TypedValue, type Typing, typedValue } from "./typed-value";

export function typedFormat(
  typed: TypedValue,
  format: CellFormat = {},
  typing?: Typing,
): CellFormat {
  if (canShow(format, typed, typing)) return format;
  const { numberFormat: _category, formatCode: _code, ...look } = format;
  return typed.code ? { ...look, ...formatFromCode(typed.code) } : look;
}

function canShow(
  format: CellFormat,
  { value, code }: TypedValue,
  { date1904 = false, spelling = localSpelling }: Typing = {},
): boolean {
  const own = numberFormatCode(format);
  const unit = code && unitOf(code);
  if (isTruthCode(own) || (unit ? unitOf(own) !== unit : isDateCode(own))) return false;
  if (!code) return true; // whoever chose the format wants to see plain numbers so
  if (own === "General") return false;
  const shown = formatCellValue(value, format, { date1904, spelling });
  const read = typedValue(shown, { date1904, spelling });
  return !read?.code || isSameNumber(Number(read.value), Number(value));
}

/** A share, a currency, a day or a time. */
function unitOf(code: string): string {
  if (isDateCode(code)) return isDayCode(code) ? "day" : "time";
  // The room of a sign, as in "0.00 _€", shows none.
  const bare = code.replace(/_.|"|\[\$([^\]-]*)[^\]]*\]/g, "$1");
  return /%|\p{L}*\p{Sc}/u.exec(bare)?.[0] ?? "";
}
