// How a text file writes a value, kept in the format of its cell as an example such as "1.234,5"
// or "True". Cells take it along wherever they move, and go back into text files by it.

import { typedValue } from "../../../workbook/edits/cells/typed-value";
import { isDateCode } from "../../../workbook/formats/date-code";
import { formatExcelCode } from "../../../workbook/formats/format-excel-code";
import { americanSpelling } from "../../../workbook/formats/local-spelling";
import type { DecimalSign } from "./column-hints";

const numberExample = /^1([\s.,'’])234([.,])5$/;

/** With the sign that a field has between thousands, or else the other one of the two. */
export function exampleOf(field: string, decimalSign: DecimalSign): string {
  const groups = /\d(\D)\d{3}(?!\d)/.exec(field)?.[1];
  const groupSign = groups && groups !== decimalSign ? groups : decimalSign === "." ? "," : ".";
  return `1${groupSign}234${decimalSign}5`;
}

export function isNumberExample(example: unknown): example is string {
  return typeof example === "string" && numberExample.test(example);
}

/** A number, or its plain text, as the cell shows it, with the signs of the example. */
export function numberLike(
  example: string,
  value: number | string,
  code = "General",
  date1904 = false,
): string {
  const [, groupSign, decimalSign] = numberExample.exec(example)!;
  if (code === "General") return String(value).replace(".", decimalSign!);
  const shown = formatExcelCode(code, Number(value), { date1904 }).trim();
  if (isDateCode(code)) return shown;
  return shown.replace(/\d[\d,]*(?:\.\d+)?/, (digits) =>
    digits.replace(/[.,]/g, (sign) => (sign === "." ? decimalSign! : groupSign!)),
  );
}

/** What `numberLike` wrote, if it says all of the number. */
export function readLike(
  example: string,
  written: string,
  code: string,
  date1904: boolean,
): number | undefined {
  const [, groupSign, decimalSign] = numberExample.exec(example)!;
  const spelling = {
    ...americanSpelling,
    groupSign: groupSign!,
    decimalSign: decimalSign as DecimalSign,
    dateSign: /^\d+([-/.])/.exec(written)?.[1] ?? "/",
    isDayFirst: /^d/i.test(code),
  };
  const read = typedValue(written, { date1904, spelling });
  return read && Number(read.value);
}

/** TRUE unless the example has small letters. */
export function truthLike(example: string | undefined, value: boolean): string {
  const word = String(value);
  if (/^[a-z]/.test(example ?? "")) return word;
  const isCapital = /^[A-Z][a-z]/.test(example ?? "");
  return isCapital ? word[0]!.toUpperCase() + word.slice(1) : word.toUpperCase();
}
