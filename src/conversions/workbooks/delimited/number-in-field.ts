import { isNumberText } from "../../../workbook/model/number-text";
import type { Delimiter } from "./parse-delimited";

type DecimalSign = "." | ",";

/** Files with semicolons may have decimals such as 1,50. In 1,250 alone, the comma may stand between thousands. */
export function decimalSignIn(
  rows: readonly (readonly string[])[],
  delimiter: Delimiter,
): DecimalSign {
  const isDecimal = (field: string) => /^-?\d+,(?!\d{3}$)\d+$/.test(field);
  return delimiter === ";" && rows.some((fields) => fields.some(isDecimal)) ? "," : ".";
}

/** The text of a plain number, as programs write it. Everything else in a field is text. */
export function numberInField(field: string, decimalSign: DecimalSign): string | undefined {
  const text = decimalSign === "," ? field.replace(".", " ").replace(",", ".") : field;
  return isNumberText(text) && Number.isFinite(Number(text)) ? text : undefined;
}
