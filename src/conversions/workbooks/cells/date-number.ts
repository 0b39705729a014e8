// Dates that files write as text, as the numbers that worksheets have for them.

import { shift1904 } from "../../../functions/dates/date-serials";

const millisecondsPerDay = 86_400_000;
const dayZero = Date.UTC(1899, 11, 30);
const firstOfMarch1900 = 61;

/**
 * Reads 2024-05-06, with or without a time. Nothing for other texts. Programs don't agree on
 * the numbers of days before 1900: `firstShifted` is the first one that Excel counts.
 */
export function isoDateNumber(
  text: string,
  date1904: boolean,
  firstShifted = 1,
): number | undefined {
  const time = Date.parse(text.includes("T") ? `${text.replace(/Z$/, "")}Z` : text);
  if (!Number.isFinite(time)) return undefined;
  const days = (time - dayZero) / millisecondsPerDay;
  if (date1904) return days - shift1904;
  // Worksheets count a 29 February 1900 that never was, so the days before are one less.
  return days >= firstShifted && days < firstOfMarch1900 ? days - 1 : days;
}
