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
