// Dates with day, month and year. Only days that there are count.

import { dateSerial } from "../dates/date-serials";
import { shortYear } from "../dates/short-year";
import type { Spelling } from "../../workbook/formats/local-spelling";
import type { WrittenNumber } from "./written-values";

const yearFirst = /^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})$/;
const yearLast = /^(\d{1,2})([-/.])(\d{1,2})\2(\d{4}|\d{2})$/;
/** Where nobody knows who wrote them, texts such as 5.1.26 are rather versions. */
const clearShortYear = /^(\d{1,2}\/\d{1,2}\/|\d{2}\.\d{2}\.)\d{2}$/;

export function writtenDate(
  text: string,
  date1904: boolean,
  spelling?: Spelling,
): WrittenNumber | "unclear date" | undefined {
  const isPadded = yearFirst.test(text) ? !/\D\d(\D|$)/.test(text) : /^0|\D0/.test(text);
  const [day, month] = isPadded ? ["dd", "mm"] : ["d", "m"];
  const dateOf = (year: string, month: string, day: string, code: string) => {
    const number = serialOf(year, month, day, date1904);
    return number === undefined ? undefined : { number, code };
  };

  const [, year, sign, ...rest] = yearFirst.exec(text) ?? [];
  if (year) return dateOf(year, rest[0]!, rest[1]!, ["yyyy", month, day].join(sign));

  const [, first, between, second, last] = yearLast.exec(text) ?? [];
  if (!last) return namedDate(text, dateOf);
  const hasOwnSign = spelling ? between === spelling.dateSign : clearShortYear.test(text);
  if (last.length === 2 && !hasOwnSign) return undefined;
  const shownYear = last.length === 2 ? "yy" : "yyyy";
  const dateWith = (sign: string, isDayFirst: boolean) =>
    isDayFirst
      ? dateOf(last, second!, first!, [day, month, shownYear].join(sign))
      : dateOf(last, first!, second!, [month, day, shownYear].join(sign));
  const dayFirst = dateWith(between!, true);
  const monthFirst = between === "." ? undefined : dateWith(between!, false);
  if (!dayFirst || !monthFirst) return dayFirst ?? monthFirst;
  // In the user's own spelling, the cell shows which day was understood.
  if (spelling) return dateWith(spelling.dateSign, spelling.isDayFirst);
  return first === second ? dayFirst : "unclear date";
}

const monthNames =
  "January February March April May June July August September October November December";
const months = monthNames.toLowerCase().split(" ");
const dayAndName = /^(\d{1,2}) ([a-z]+) (\d{4})$/i;
const nameAndDay = /^([a-z]+) (\d{1,2}), (\d{4})$/i;

function namedDate(
  text: string,
  dateOf: (year: string, month: string, day: string, code: string) => WrittenNumber | undefined,
): WrittenNumber | undefined {
  const [, day, name, year] = dayAndName.exec(text) ?? [];
  const [, firstName, nextDay, lastYear] = nameAndDay.exec(text) ?? [];
  const written = (name ?? firstName)?.toLowerCase();
  if (!written) return undefined;
  const month = months.findIndex((each) => written === each || written === each.slice(0, 3)) + 1;
  const shown = written.length === 3 ? "mmm" : "mmmm";
  return name
    ? dateOf(year!, String(month), day!, `d ${shown} yyyy`)
    : dateOf(lastYear!, String(month), nextDay!, `${shown} d, yyyy`);
}

function serialOf(written: string, month: string, day: string, date1904: boolean) {
  const year = written.length === 2 ? shortYear(Number(written)) : Number(written);
  const date = new Date(Date.UTC(year, Number(month) - 1, Number(day)));
  const isDay = date.getUTCMonth() + 1 === Number(month) && date.getUTCDate() === Number(day);
  if (!isDay || year < (date1904 ? 1904 : 1900)) return undefined;
  return dateSerial(year, Number(month), Number(day), date1904);
}
