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
 * In SUM(A2*2,5) the comma sets two numbers apart, and one was meant: whoever adds 5 writes A2*2+5. The
 * empty text for all other formulas.
 */
export function misreadDecimal(formula: string, { decimalSign } = localSpelling): string {
  if (decimalSign !== "," || !formula.startsWith("=")) return "";
  const text = formula.replace(/"[^"]*"/g, "");
  const number = beyondDoubt.exec(text)?.[0] ?? inSum.exec(text)?.[1];
  if (!number) return "";
  return `This formula takes ${number} for two numbers. Write ${number.replace(",", ".")}.`;
}

/** Nobody multiplies by 0, or writes 05 for 5. */
const beyondDoubt = /(?<=[*/])0,\d*[1-9]\d*(?![\d.(:])|\b0,0\d+(?=[*/])/;

/** Behind a sign, or at the beginning. */
const inSum =
  /\bSUM\((?:(?:[^()]|\([^()]*\))*[*/](?=\d+,\d+(?![\d.(:*/]))|(?=[01],\d+[*/]))(\d+,\d+)/i;
