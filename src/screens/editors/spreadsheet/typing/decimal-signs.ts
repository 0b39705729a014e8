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
 * In SUM(A2*1,19) the comma sets two numbers apart. Nobody multiplies by 0, and by 1 only to make a
 * number of a text, as in IFERROR(A2*1,0): one number was meant. The empty text for all other formulas.
 */
export function misreadDecimal(formula: string, { decimalSign } = localSpelling): string {
  if (decimalSign !== "," || !formula.startsWith("=")) return "";
  const text = formula.replace(/"[^"]*"/g, "");
  const [, number] = behindSign.exec(text) ?? inSum.exec(text) ?? [];
  if (!number) return "";
  return `This formula takes ${number} for two numbers. Write ${number.replace(",", ".")}.`;
}

const behindSign = /[*/](0,\d*[1-9]\d*|1,\d{2,})(?![\d.(:])/;
const inSum = /\bSUM\((?:[^()]*[*/](?=1,\d(?![\d.(:]))|(?=[01],\d+[*/]))([01],\d+)/i;
