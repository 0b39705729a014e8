// The text with which a cell is edited. Typed again it gives the same content, except for error
// values, which can't be typed.

import { holdsNumber } from "../../../calculation/cell-content";
import { isSameNumber } from "../../../formula/values/same-number";
import { clearMoment } from "../../formats/clear-moment";
import { isDateCode } from "../../formats/date-code";
import { formatCellValue, numberIn } from "../../formats/format-cell-value";
import { localSpelling } from "../../formats/local-spelling";
import { isPercentFormat, numberFormatCode } from "../../formats/number-format";
import type { CellValue, WorksheetCell } from "../../model/workbook-model";
import { parseCellInput } from "./cell-input";
import type { Typing } from "./typed-value";

export function cellInputText(cell: WorksheetCell = {}, typing: Typing = {}): string {
  const { formula, value = "", type } = cell;
  if (formula) return formula;
  if (value === "" || type === "error") return String(value);
  if (typeof value === "boolean") return formatCellValue(value);
  if (!holdsNumber(cell)) {
    const typed = parseCellInput(String(value), cell, typing);
    return typed.type === "text" && typed.value === value ? (value as string) : `'${value}`;
  }
  const number = Number(value);
  const texts = numberTexts(cell, number, typing);
  const isSame = (text: string) => {
    const typed = parseCellInput(text, cell, typing);
    return (
      isSameNumber(numberIn(typed.value!, typed.type) ?? NaN, number) &&
      numberFormatCode(typed.format) === numberFormatCode(cell.format)
    );
  };
  return texts.find(isSame) ?? texts.at(-1)!;
}

/** As the cell shows it, if that is all of the number. The last one always is. */
function numberTexts(
  { value, format }: WorksheetCell,
  number: number,
  { date1904 = false, spelling = localSpelling }: Typing,
): string[] {
  const code = numberFormatCode(format);
  const plainText = (number: CellValue) => String(number).replace(".", spelling.decimalSign);
  if (code === "General") return [plainText(value!)];
  const shown = formatCellValue(number, format, { date1904, spelling })
    .replace(/\s/g, " ") // as the space bar writes them
    .trim();
  if (isDateCode(code)) return [shown, clearMoment(number, code, date1904) ?? plainText(value!)];
  const percent = Number((number * 100).toPrecision(15));
  return [shown, isPercentFormat(format) ? `${plainText(percent)}%` : plainText(value!)];
}
