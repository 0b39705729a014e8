// The text with which a cell is edited. Typed again it gives the same content, except for error
// values, which can't be typed.

import { holdsNumber } from "../../../calculation/cell-content";
import { isSameNumber } from "../../../formula/values/same-number";
import { clearMoment } from "../../formats/clear-moment";
import { isDateCode } from "../../formats/date-code";
import { formatCellValue } from "../../formats/format-cell-value";
import { localSpelling } from "../../formats/local-spelling";
import { isGeneral, isPercentFormat, numberFormatCode } from "../../formats/number-format";
import type { WorksheetCell } from "../../model/workbook-model";
import { parseCellInput } from "./cell-input";
import { type Typing, typedValue } from "./typed-value";

export function cellInputText(cell: WorksheetCell = {}, typing: Typing = {}): string {
  const { formula, value = "", type } = cell;
  if (formula) return formula;
  if (value === "" || type === "error") return String(value);
  if (typeof value === "boolean") return formatCellValue(value);
  if (holdsNumber(cell)) return numberText(cell, typing);
  const typed = parseCellInput(String(value), cell, typing);
  return typed.type === "text" && typed.value === value ? (value as string) : `'${value}`;
}

/** As the cell shows it, if that is all of the number. */
function numberText({ value, format }: WorksheetCell, typing: Typing): string {
  const { date1904 = false, spelling = localSpelling } = typing;
  const local = (number: unknown) => String(number).replace(".", spelling.decimalSign);
  if (isGeneral(format)) return local(value);
  const number = Number(value);
  const code = numberFormatCode(format);
  const texts = [
    formatCellValue(number, format, { date1904, spelling }).trim(),
    isDateCode(code) && clearMoment(number, code, date1904),
    isPercentFormat(format) && `${local(Number((number * 100).toPrecision(15)))}%`,
  ];
  const isSame = (text: string) =>
    isSameNumber(Number(typedValue(text, typing)?.value ?? NaN), number);
  return texts.find((text) => text && isSame(text)) || local(value);
}
