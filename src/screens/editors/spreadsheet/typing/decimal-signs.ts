// Formulas write 1.5 in every country, cells as the country does.

import { localSpelling } from "../../../../workbook/formats/local-spelling";

/** What the decimal key of the number pad types behind this text, whatever stands on the key. */
export function decimalKeyText(
  { code, key }: { code: string; key: string },
  before: string,
  { decimalSign } = localSpelling,
): string {
  if (code !== "NumpadDecimal" || !/^[.,]$/.test(key)) return key;
  return before.startsWith("=") ? "." : decimalSign;
}

/**
 * In SUM(A2*2,5) the comma sets two numbers apart, and the total would be wrong without a word.
 * The empty text for all other formulas.
 */
export function misreadDecimal(formula: string, { decimalSign } = localSpelling): string {
  if (decimalSign !== "," || !formula.startsWith("=")) return "";
  const number = misread.exec(formula.replace(/"[^"]*"/g, ""))?.[0];
  return number
    ? `This formula takes ${number} for two numbers. Write ${number.replace(",", ".")}.`
    : "";
}

/** Nobody multiplies by 0 or writes 05 for 5, and whoever adds 5 writes A2*2+5. */
const misread = /(?<=[*/])0,\d+|\b0,0\d+|(?<=\bSUM\([^(),]*[*/])\d+,\d+(?=\))/i;
