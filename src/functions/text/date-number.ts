// The number of a written day. Two digits may stand for its year.

import { dateSerial } from "../dates/date-serials";
import { shortYear } from "../dates/short-year";

export type DatePart = "year" | "month" | "day";

/** Nothing for a day that there never was. */
export function dateNumber(
  { year: writtenYear, month, day }: Record<DatePart, string>,
  date1904: boolean,
): number | undefined {
  const year = writtenYear.length === 2 ? shortYear(Number(writtenYear)) : Number(writtenYear);
  const date = new Date(Date.UTC(year, Number(month) - 1, Number(day)));
  const isDay = date.getUTCMonth() + 1 === Number(month) && date.getUTCDate() === Number(day);
  if (!isDay || year < (date1904 ? 1904 : 1900)) return undefined;
  return dateSerial(year, Number(month), Number(day), date1904);
}

export function thisYear(): string {
  return String(new Date().getFullYear());
}
