// A format without decimals would show 12.5 as 13. Where the number was typed or calculated, and
// the format came with another one, that would be wrong.

import { isSameNumber } from "../../formula/values/same-number";
import { isDateCode, placeholdersOf } from "../formats/date-code";
import { splitSections } from "../formats/number-formatter";

/** The code, with two decimals where it has none and the number is not whole. */
export function withEnoughDecimals(code: string, number: number): string {
  const digits = placeholdersOf(code);
  if (code === "General" || /[.E?/@]/i.test(digits) || isDateCode(code)) return code;
  const shown = digits.includes("%") ? number * 100 : number;
  if (isSameNumber(shown, Math.round(shown))) return code;
  return splitSections(code)
    .map((section) => section.replace(/0(?=[^0#,]*$)/, "0.00"))
    .join(";");
}
