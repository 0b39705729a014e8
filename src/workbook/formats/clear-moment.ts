// A date or a time as people in all countries and all programs read it.

import { isDayCode, isElapsedCode } from "./date-code";
import { formatExcelCode } from "./format-excel-code";
import { outsideCalendar } from "./number-formatter";

/** As a total of hours, that would be 27 years. */
const surelyDay = 10_000;

/** `code` is the number format that shows it to the user. Nothing for what cells show as "########". */
export function clearMoment(number: number, code: string, date1904 = false): string | undefined {
  const isDay = isDayCode(code) || (number > surelyDay && !isElapsedCode(code));
  const isMeasured = !isDay && /s\]?\.0/i.test(code); // 1:02.35 is more than 1:02
  const seconds = Math.round(number * 86_400);
  const hours = isMeasured ? "hh:mm:ss.000" : seconds % 60 === 0 ? "hh:mm" : "hh:mm:ss";
  const day = seconds % 86_400 !== 0 ? `yyyy-mm-dd ${hours}` : "yyyy-mm-dd";
  const text = formatExcelCode(isDay ? day : hours.replace("hh", "[hh]"), number, { date1904 });
  return text === outsideCalendar ? undefined : text;
}
