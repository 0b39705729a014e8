// What a cell shows, for macros. CDbl and CDate read numbers and dates as Americans write them, in every
// country. Where the user would take one for another, as in 1,250 and 5/1/2026, the text is 1250 and
// 2026-01-05: so it means the same to the macro, to its user, and in the cells into which it is written.

import {
  type CellDisplayOptions,
  formatCellValue,
  numberIn,
} from "../../../workbook/formats/format-cell-value";
import { formatExcelCode } from "../../../workbook/formats/format-excel-code";
import { americanSpelling, localSpelling } from "../../../workbook/formats/local-spelling";
import { isDateNumberFormat } from "../../../workbook/formats/number-format";
import type { CellFormat, CellValue } from "../../../workbook/model/workbook-model";

const spelling = {
  ...americanSpelling,
  ...(localSpelling.decimalSign === "," && { groupSign: "" }),
};

const hasAmericanDays = localSpelling.shortDateCode === americanSpelling.shortDateCode;
const dayInDigits = /^\d{1,4}([-/.] ?)\d{1,2}\1\d{1,4}\.?/;

export function textForMacros(
  value: CellValue | undefined,
  format: CellFormat | undefined,
  options: CellDisplayOptions,
): string {
  const text = formatCellValue(value, format, { ...options, spelling });
  const day = value !== undefined && isDateNumberFormat(format) && numberIn(value, options.type);
  if (hasAmericanDays || typeof day !== "number") return text;
  return text.replace(dayInDigits, () => formatExcelCode("yyyy-mm-dd", day, options));
}
