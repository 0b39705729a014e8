// How a text file writes a value, kept in the format of its cell: the signs of a number, or the word for
// TRUE. Cells take it along wherever they move, and go back into text files by it.

import type { DecimalSign } from "../../../functions/text/amount-parts";
import { typedValue } from "../../../workbook/edits/cells/typed-value";
import type {
  CellFormat,
  NumberSigns,
  WrittenNumber,
} from "../../../workbook/model/workbook-model";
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

/** With the sign that a field has between thousands, if any. */
export function signsIn(field: string, decimalSign: DecimalSign): NumberSigns {
  if (/\d,\d\d,\d{3}/.test(field)) return { decimalSign, groupSign: ",", hasLakhs: true };
  const [, sign = ""] = /\d([\s.,'’])\d{3}(?!\d)/.exec(field) ?? [];
  return { decimalSign, groupSign: sign === decimalSign ? "" : sign };
}

/** Those of the text file from which a format came. Older workbooks have an example, such as 1.234,5. */
export function signsOf({ written }: CellFormat = {}): WrittenNumber | undefined {
  if (typeof written !== "string") return written;
  const [, quote, groupSign, lakhs, decimalSign] =
    /^("?)1([\s.,'’]?)(?:234|(23,456))([.,])5"?$/.exec(written) ?? [];
  if (!decimalSign) return undefined;
  return {
    ...{ decimalSign: decimalSign as DecimalSign, groupSign: groupSign! },
    ...(lakhs && { hasLakhs: true }),
    ...(quote && { isQuoted: true }),
  };
}

/** A number, or its plain text, as the cell shows it, with these signs. */
export function numberLike(
  { decimalSign, groupSign, hasLakhs = false }: NumberSigns,
  value: number | string,
  code = "General",
  date1904 = false,
): string {
  if (code === "General") return String(value).replace(".", decimalSign);
  if (isDateCode(code)) {
    const moment = numberInCell(code, Number(value), { date1904, spelling: withLocalNames });
    return moment.replace(/(:\d\d)\.(?=\d)/, `$1${decimalSign}`); // 1:02,35
  }
  const spelling = { ...americanSpelling, hasLakhs };
  const shown = formatExcelCode(code, Number(value), { spelling }).trim();
  return shown.replace(/\d[\d,]*(?:\.\d+)?/, (digits) =>
    digits.replace(/[.,]/g, (sign) => (sign === "." ? decimalSign : groupSign)),
  );
}

/** What `numberLike` wrote, if it says all of the number. */
export function readLike(
  { decimalSign, groupSign }: NumberSigns,
  written: string,
  code: string,
  date1904 = false,
): number | undefined {
  const spelling = {
    ...withLocalNames,
    ...{ decimalSign, groupSign },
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

/** TRUE, unless this is another word for it, or for FALSE. */
export function truthLike(written: unknown, value: boolean): string {
  const words = truths.find((pair) => pair.some((word) => word === written)) ?? truths[0]!;
  return words[value ? 0 : 1];
}
