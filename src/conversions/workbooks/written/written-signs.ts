// How a text file writes a value, kept in the format of its cell as an example such as "1.234,5"
// or "True", with the quotation marks that commas need beside others. Cells take it along wherever they
// move, and go back into text files by it.

import type { DecimalSign } from "../../../functions/text/amount-parts";
import { typedValue } from "../../../workbook/edits/cells/typed-value";
import { isDateCode } from "../../../workbook/formats/date-code";
import { formatExcelCode } from "../../../workbook/formats/format-excel-code";
import { logicalWords } from "../../../workbook/formats/date-languages";
import { americanSpelling, localSpelling } from "../../../workbook/formats/local-spelling";
import { numberInCell } from "../../../workbook/formats/number-in-cell";

/** Files have the signs of any country. Months and TRUE are called as by the user, or in English. */
export const withLocalNames = {
  ...americanSpelling,
  language: localSpelling.language,
  hasLakhs: true,
};

const numberExample = /^"?1([\s.,'’]?)(?:234|23,456)([.,])5"?$/;
const lakhs = /\d,\d\d,\d{3}/;

/** With the sign that a field has between thousands, if any. */
export function exampleOf(field: string, decimalSign: DecimalSign): string {
  if (lakhs.test(field)) return `1,23,456${decimalSign}5`;
  const sign = /\d(\D)\d{3}(?!\d)/.exec(field)?.[1] ?? "";
  return `1${sign === decimalSign ? "" : sign}234${decimalSign}5`;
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
  if (isDateCode(code))
    return numberInCell(code, Number(value), { date1904, spelling: withLocalNames });
  const spelling = { ...americanSpelling, hasLakhs: lakhs.test(example) };
  const shown = formatExcelCode(code, Number(value), { spelling }).trim();
  return shown.replace(/\d[\d,]*(?:\.\d+)?/, (digits) =>
    digits.replace(/[.,]/g, (sign) => (sign === "." ? decimalSign! : groupSign!)),
  );
}

/** What `numberLike` wrote, if it says all of the number. */
export function readLike(
  example: string,
  written: string,
  code: string,
  date1904 = false,
): number | undefined {
  const [, groupSign, decimalSign] = numberExample.exec(example)!;
  const spelling = {
    ...withLocalNames,
    groupSign: groupSign!,
    decimalSign: decimalSign as DecimalSign,
    dateSign: /^\d+([-/.])/.exec(written)?.[1] ?? "/",
    isDayFirst: /^d/i.test(code),
  };
  const read = typedValue(written, { date1904, spelling });
  return read && Number(read.value);
}

const truths: readonly (readonly [string, string])[] = [
  ["TRUE", "FALSE"],
  ["True", "False"],
  ["true", "false"],
  logicalWords(localSpelling.language),
];

/** TRUE, unless the example is another word for it, or for FALSE. */
export function truthLike(example: string | undefined, value: boolean): string {
  const words = truths.find((pair) => pair.includes(example ?? "")) ?? truths[0]!;
  return words[value ? 0 : 1];
}
