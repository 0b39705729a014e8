// A format that came with another number may hide the better part of this one: 12.5 would be 13,
// 8:30 PM 8 PM, and 44 working hours 20:00. Where nobody has chosen it for the number, that would be wrong.

import { isSameNumber } from "../../formula/values/same-number";
import { isDateCode, isDayCode, isElapsedCode, placeholdersOf } from "../formats/date-code";
import { splitSections } from "../formats/number-formatter";

/** The code, with two decimals or with all of a time where the number needs them. */
export function codeWithoutLoss(code: string, number: number): string {
  if (code === "General") return code;
  if (isDateCode(code)) return isDayCode(code) ? code : timeWithoutLoss(code, number);
  const digits = placeholdersOf(code);
  if (/[E?/@]|\.(?!0([^0#?]|$))/i.test(digits)) return code;
  const shown = (digits.includes("%") ? number * 100 : number) * (digits.includes(".") ? 10 : 1);
  if (isSameNumber(shown, Math.round(shown))) return code;
  return splitSections(code)
    .map((section) => section.replace(/0(\.0)?(?!.*[0#,])/, "0.00"))
    .join(";");
}

/** As people type them, without seconds. */
const shortTime = /^(\[?h+\]?)(:mm)?(?=\s?(AM\/PM)?$)/i;

function timeWithoutLoss(code: string, number: number): string {
  const seconds = Math.round(number * 86_400);
  const rest = seconds % 60 !== 0 ? ":mm:ss" : seconds % 3600 !== 0 ? ":mm" : "$2";
  const whole = code.replace(shortTime, `$1${rest}`);
  const mostSeconds = /h/i.test(placeholdersOf(code)) ? 86_400 : 3600;
  if (isElapsedCode(code) || (number >= 0 && seconds < mostSeconds)) return whole;
  return whole.replace(/\s*(AM\/PM|A\/P)/i, "").replace(/(?<!\[[^\]]*)(h+|m+)/i, "[$&]");
}
