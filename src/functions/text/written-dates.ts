// Dates with day, month and year. Only days that there are count.

import type { Spelling } from "../../workbook/formats/local-spelling";
import { type DatePart, dateNumber, thisYear } from "./date-number";
import { namedDate } from "./named-dates";
import type { WrittenNumber } from "./written-values";

const digits = /^(\d{4}|\d{1,2})([-/,]|\. ?)(\d{1,2})\2(\d{4}|\d{1,2})(\.?)$/;
/** Where nobody knows who wrote them, texts such as 5.1.26 are rather versions. */
const clearShortYear = /^(\d{1,2}\/\d{1,2}\/|\d{2}\.\d{2}\.)\d{2}$/;

export function writtenDate(
  text: string,
  date1904: boolean,
  spelling?: Spelling,
): WrittenNumber | "unclear date" | undefined {
  const [, first, sign = "", second = "", last = "", end = ""] = digits.exec(text) ?? [];
  if (!first) return dayOfThisYear(text, date1904, spelling) ?? namedDate(text, date1904, spelling);
  if (sign === ",") {
    // A number pad has no other sign where people write 1,5.
    const isDate = spelling?.decimalSign === "," && last.length === 4;
    return isDate
      ? writtenDate(text.replaceAll(",", spelling.dateSign), date1904, spelling)
      : undefined;
  }
  const dateAs = (...order: [DatePart, DatePart, DatePart]): WrittenNumber | undefined => {
    const written = { [order[0]]: first, [order[1]]: second, [order[2]]: last };
    const number = dateNumber(written as Record<DatePart, string>, date1904);
    const shown = order.map((part) => partCode(part, written[part]!, text)).join(signCode) + end;
    return number === undefined ? undefined : { number, code: shown };
  };

  const isOwnSign = spelling ? sign.trim() === spelling.dateSign : clearShortYear.test(text);
  // A plain "/" is shown as the sign of each country.
  const signCode = sign === "/" && spelling && !isOwnSign ? "\\/" : sign;
  const isYearFirst = isOwnSign && spelling?.dateCode.startsWith("y");
  if (first.length === 4 || (isYearFirst && last.length < 4))
    return last.length === 4 || (sign.startsWith(".") && !isYearFirst) // rather a version
      ? undefined
      : dateAs("year", "month", "day");
  const isOwnEnd = !end || spelling?.dateCode.endsWith(end);
  if (!isOwnEnd || last.length === 1 || (last.length === 2 && !isOwnSign)) return undefined;

  const dayFirst = dateAs("day", "month", "year");
  const monthFirst = sign.startsWith(".") ? undefined : dateAs("month", "day", "year");
  if (!dayFirst || !monthFirst) return dayFirst ?? monthFirst;
  if (!spelling) return first === second ? dayFirst : "unclear date";
  const own = spelling.isDayFirst ? dayFirst : monthFirst;
  // In the user's own spelling, the cell shows which day was understood.
  return isOwnSign ? own : { ...own, code: spelling.dateCode };
}

/** In 5.3. the last point tells a day from chapters and amounts, where people write it. */
function dayOfThisYear(
  text: string,
  date1904: boolean,
  { dayCode, isDayFirst }: Partial<Spelling> = {},
): WrittenNumber | undefined {
  const [, first, sign, second] = /^(\d{1,2})(\. ?)(\d{1,2})\.$/.exec(text) ?? [];
  if (!first || !second || !dayCode?.endsWith(".")) return undefined;
  const [day, month] = isDayFirst ? [first, second] : [second, first];
  const number = dateNumber({ year: thisYear(), month, day }, date1904);
  const codes = [partCode("day", day, text), partCode("month", month, text)];
  const code = `${(isDayFirst ? codes : codes.reverse()).join(sign)}.`;
  return number === undefined ? undefined : { number, code };
}

function partCode(part: DatePart, written: string, text: string): string {
  const isPadded = /^\d{4}/.test(text) ? !/\D\d(\D|$)/.test(text) : /^0|\D0/.test(text);
  const length = part === "year" ? written.length : isPadded ? 2 : 1;
  return part[0]!.repeat(length);
}
