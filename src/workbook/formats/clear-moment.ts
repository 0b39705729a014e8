// A date or a time as people in all countries and all programs read it.

import { isDayCode } from "./date-code";
import { formatExcelCode } from "./format-excel-code";

/** `code` is the number format that shows it to the user. */
export function clearMoment(number: number, code: string, date1904 = false): string {
  const seconds = Math.round(number * 86_400);
  const hasTime = seconds % 86_400 !== 0;
  const hours = seconds % 60 === 0 ? "hh:mm" : "hh:mm:ss";
  const day = hasTime ? `yyyy-mm-dd ${hours}` : "yyyy-mm-dd";
  return formatExcelCode(isDayCode(code) ? day : hours.replace("hh", "[hh]"), number, { date1904 });
}
