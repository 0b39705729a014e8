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
 * In SUM(A2*1,19) the comma sets two numbers apart. Nobody multiplies by 1 or 0, so one was meant. The
 * empty text for all other formulas.
 */
export function misreadDecimal(formula: string, { decimalSign } = localSpelling): string {
  if (decimalSign !== "," || !formula.startsWith("=")) return "";
  const [, number] = /[*/]([01],\d+)(?![\d.(:])/.exec(formula.replace(/"[^"]*"/g, "")) ?? [];
  if (!number) return "";
  return `This formula takes ${number} for two numbers. Write ${number.replace(",", ".")}.`;
}
