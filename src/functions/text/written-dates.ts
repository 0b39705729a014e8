// Days with their year, or of this one. Only days that there are count.

import {
  americanSpelling,
  localSpelling,
  type Spelling,
  spellingIn,
} from "../../workbook/formats/local-spelling";
import { dateSerial } from "../dates/date-serials";
import { shortYear } from "../dates/short-year";
import type { DatePart, DatePiece } from "./date-words";
import { dayParts, type DayParts, digitsOfDay, type DigitsOfDay } from "./day-parts";
import type { WrittenNumber } from "./written-values";

type Order = readonly DatePart[];

const dayFirst: Order = ["day", "month", "year"];
const monthFirst: Order = ["month", "day", "year"];
const yearFirst: Order = ["year", "month", "day"];

export function writtenDate(
  text: string,
  date1904: boolean,
  spelling?: Spelling,
): WrittenNumber | "unclear date" | undefined {
  const parts = dayParts(text, spelling?.language);
  if (!parts) return undefined;
  const order = parts.order ?? (parts.month && orderBesideMonth(parts, spelling));
  if (!order) return dateInDigits(parts, date1904, spelling);
  const isWhole = order.includes("year") || spelling?.dayCode;
  return isWhole ? dateIn(parts, order, { date1904, spelling }) : undefined;
}

/**
 * 5-Jan-26 is a date. May-26 may be a month, and so may "Jan 26" and "Juni 12" where people don't begin
 * with the month.
 */
function orderBesideMonth(
  { shape, numbers, month, isEnglish }: DayParts,
  { isDayFirst, dateCode }: Spelling = americanSpelling,
): Order | undefined {
  if (numbers.length === 1) {
    const isUsual = dateCode.startsWith("m") || (month!.isWhole && (isEnglish || !isDayFirst));
    return shape.startsWith("M") && (shape.includes("-") || !isUsual) ? undefined : ["day"];
  }
  if (numbers.length > 2) return undefined;
  if (numbers[0]!.length === 4) return ["year", "day"];
  const hasShortYear = /^9.*M.*9$/.test(shape) && numbers[1]!.length === 2;
  const isClear = shape === "9-M-9" || (hasShortYear && !dateCode.startsWith("y"));
  return numbers[1]!.length === 4 || isClear ? ["day", "year"] : undefined;
}

// --- Digits -----------------------------------------------------------------------

const dayOfThisYear = /^9\. ?9\.$/;

/** Texts such as 5.1.26 are rather versions, and 05-01-26 may begin with the year. */
export function hasClearYear({ sign, numbers }: DigitsOfDay): boolean {
  const isLong = numbers.some(({ length }) => length === 4);
  return isLong || sign === "/" || (sign === "." && numbers.every(({ length }) => length === 2));
}

function dateInDigits(
  parts: DayParts,
  date1904: boolean,
  spelling?: Spelling,
): WrittenNumber | "unclear date" | undefined {
  // The last point tells a day from chapters and amounts, where people write it.
  if (dayOfThisYear.test(parts.shape) && spelling?.dayCode?.endsWith("."))
    return dateIn(parts, spelling.isDayFirst ? dayFirst : monthFirst, { date1904, spelling });
  const digits = digitsOfDay(parts);
  if (!digits) return undefined;
  const { numbers, sign, end } = digits;
  if (sign === ",") return dateOfNumberPad(parts, date1904, spelling);
  const [first, , last] = numbers.map(({ length }) => length) as [number, number, number];
  const isOwnSign = spelling ? sign.trim() === spelling.dateSign : hasClearYear(digits);
  const isYearFirst = isOwnSign && spelling?.dateCode.startsWith("y");
  const isOwnEnd = end === "" || end === endOf(spelling) || (end === "." && first === 4);
  const dateAs = (order: Order) => dateIn(parts, order, { date1904, spelling, isOwnSign });
  if (!isOwnEnd) return undefined;
  if (first === 4 || (isYearFirst && first === 2 && last < 4)) {
    const isCode = sign === "." && end === "" && !hasPointsBehindYear(spelling);
    return isCode ? undefined : dateAs(yearFirst);
  }
  if (last === 1 || (last === 2 && !isOwnSign)) return undefined;

  const withDayFirst = dateAs(dayFirst);
  const withMonthFirst = sign.startsWith(".") ? undefined : dateAs(monthFirst);
  if (!withDayFirst || !withMonthFirst) return withDayFirst ?? withMonthFirst;
  if (!spelling)
    return withDayFirst.number === withMonthFirst.number ? withDayFirst : "unclear date";
  const own = spelling.isDayFirst ? withDayFirst : withMonthFirst;
  // In the user's own spelling, the cell shows which day was understood.
  return isOwnSign ? own : { ...own, code: spelling.dateCode };
}

/** 2009.12.25 is Christmas for Hungarians, also in files, and orange juice at the customs of others. */
function hasPointsBehindYear({ language }: Spelling = americanSpelling): boolean {
  const { dateCode } = language === localSpelling.language ? localSpelling : spellingIn(language);
  return /^y+\./.test(dateCode);
}

/** It has no other sign where people write 1,5. In files, only lists have commas. */
function dateOfNumberPad({ pieces, numbers }: DayParts, date1904: boolean, spelling?: Spelling) {
  const isTyped = spelling?.decimalSign === "," && spelling.dayCode;
  if (!isTyped || numbers[2]!.length !== 4) return undefined;
  const text = pieces.map(({ text }) => text).join("");
  return writtenDate(text.replaceAll(",", spelling.dateSign), date1904, spelling);
}

/** Behind the year, in the shape of `DayParts`. */
function endOf(spelling: Spelling | undefined): string | undefined {
  const code = spelling?.dateCode.replace(/"[^"]+"/g, "u").replace(/\s/g, " ");
  return code && /[^ymd]*$/.exec(code)![0];
}

// --- Numbers and their formats ------------------------------------------------------

type Reading = { date1904: boolean; spelling?: Spelling | undefined; isOwnSign?: boolean };

function dateIn(
  parts: DayParts,
  order: Order,
  { date1904, spelling, isOwnSign = true }: Reading,
): WrittenNumber | undefined {
  const numberOf = (part: DatePart) => Number(parts.numbers[order.indexOf(part)] ?? NaN);
  const written = numberOf("year");
  const year = Number.isNaN(written) ? new Date().getFullYear() : shortYear(written);
  const [month, day] = [parts.month ? parts.month.place + 1 : numberOf("month"), numberOf("day")];
  const date = new Date(Date.UTC(year, month - 1, day));
  const isThere =
    date.getUTCMonth() + 1 === month &&
    date.getUTCDate() === day &&
    (!parts.weekday || parts.weekday.place === date.getUTCDay());
  if (!isThere || year < (date1904 ? 1904 : 1900)) return undefined;
  // A plain "/" is shown as the sign of each country.
  const code = codeOf(parts, order).replaceAll("/", spelling && !isOwnSign ? "\\/" : "/");
  const isForeign = parts.isEnglish && /mmm|ddd/.test(code) && !spelling?.language.startsWith("en");
  return {
    number: dateSerial(year, month, day, date1904),
    code: isForeign ? `[$-409]${code}` : code,
  };
}

function codeOf({ pieces, numbers }: DayParts, order: Order): string {
  const isPadded =
    numbers[0]!.length === 4
      ? numbers.every(({ length }) => length > 1)
      : numbers.some((number) => number.startsWith("0"));
  let at = 0;
  const codeOfPiece = ({ kind, text, name }: DatePiece): string => {
    switch (kind) {
      case "number": {
        const part = order[at++]!;
        return part[0]!.repeat(part === "year" || isPadded ? text.length : 1);
      }
      case "month":
        return name!.isWhole ? "mmmm" : "mmm";
      case "weekday":
        return name!.isWhole ? "dddd" : "ddd";
      case "unit":
      case "other":
        return `"${text}"`;
      case "ordinal":
        return "";
      case "sign":
        return /^(?:[-/., ]|[.,] )$/.test(text) ? text : `"${text}"`;
    }
  };
  return pieces.map(codeOfPiece).join("");
}
