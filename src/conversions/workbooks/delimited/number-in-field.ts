import { isNumberText } from "../../../workbook/model/number-text";
import type { Delimiter } from "./parse-delimited";

/**
 * The text of a plain number, as programs write it. Everything else in a field is text. Between semicolons
 * a comma may begin the decimals.
 */
export function numberInField(field: string, delimiter: Delimiter): string | undefined {
  const text = delimiter === ";" ? field.replace(",", ".") : field;
  return isNumberText(text) && Number.isFinite(Number(text)) ? text : undefined;
}
