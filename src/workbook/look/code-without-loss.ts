// A format that came with another number may hide the better part of this one: 12.5 would be 13,
// and 44 working hours 20:00. Where nobody has chosen it for the number, that would be wrong.

import { isSameNumber } from "../../formula/values/same-number";
import { isDateCode, isDayCode, isElapsedCode, placeholdersOf } from "../formats/date-code";
import { splitSections } from "../formats/number-formatter";

/** The code, with two decimals or with all hours where the number needs them. */
export function codeWithoutLoss(code: string, number: number): string {
  if (code === "General") return code;
  if (isDateCode(code)) return number < 1 ? code : withAllHours(code);
  const digits = placeholdersOf(code);
  if (/[E?/@]|\.(?!0([^0#?]|$))/i.test(digits)) return code;
  const shown = (digits.includes("%") ? number * 100 : number) * (digits.includes(".") ? 10 : 1);
  if (isSameNumber(shown, Math.round(shown))) return code;
  return splitSections(code)
    .map((section) => section.replace(/0(\.0)?(?!.*[0#,])/, "0.00"))
    .join(";");
}

function withAllHours(code: string): string {
  const isTimeOfDay = !isDayCode(code) && !isElapsedCode(code);
  return isTimeOfDay ? code.replace(/\s*(AM\/PM|A\/P)/i, "").replace(/h+/i, "[$&]") : code;
}
