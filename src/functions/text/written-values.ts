// Amounts, times and dates as people write them. In cells they are texts, which sums leave out;
// in conditions such as ">5%" they are meant as numbers. Codes and telephone numbers are none.

import { dateSerial } from "../dates/date-serials";
import { shortYear } from "../dates/short-year";

export type WrittenValue =
  | { kind: "amount"; number: number }
  | { kind: "time"; hours: number }
  | WrittenDay
  | { kind: "unclear date"; dayFirst: WrittenDay; monthFirst: WrittenDay };

type WrittenDay = { kind: "date"; year: number; month: number; day: number };

export function writtenValue(written: string): WrittenValue | undefined {
  if (!/\d/.test(written)) return undefined;
  const text = written.trim();
  return writtenAmount(text) ?? writtenTime(text) ?? writtenDate(text);
}

/** What formulas calculate with. None for an unclear date. */
export function writtenNumber(value: WrittenValue, date1904: boolean): number | undefined {
  switch (value.kind) {
    case "amount":
      return value.number;
    case "time":
      return value.hours / 24;
    case "date":
      return dateSerial(value.year, value.month, value.day, date1904);
    case "unclear date":
      return undefined;
  }
}

/** What it means where the day comes first, and where the month does. */
export function possibleNumbers(value: WrittenValue, date1904: boolean): [number, number] {
  const [first, second] =
    value.kind === "unclear date" ? [value.dayFirst, value.monthFirst] : [value, value];
  return [writtenNumber(first, date1904)!, writtenNumber(second, date1904)!];
}

const amount = /^(-?)\s*\p{Sc}?\s*(-?)([\d.,\s'’]*\d)\s*(\p{Sc}|%)?$/u;

/** Each has a whole number and the digits after it. */
const numbers = [
  /^([1-9]\d{0,2}(?:,\d{3})+)(?:\.(\d+))?$/, // 1,250 and 1,250.00
  /^([1-9]\d{0,2}(?:[.\s'’]\d{3})+)[.,](\d+)$/, // 1.250,00 and 1 250.00
  /^(?!\d+\.\d{3}$)(0?|[1-9]\d{0,8})(?:[.,](\d+))?$/, // 12.50 and 12,50; longer ones are codes
];

function writtenAmount(text: string): WrittenValue | undefined {
  const [, sign, inner, digits, unit] = amount.exec(text) ?? [];
  if (!digits) return undefined;
  for (const shape of numbers) {
    const [, whole, fraction = ""] = shape.exec(digits) ?? [];
    if (whole === undefined) continue;
    const size = Number(`${whole.replace(/\D/g, "")}.${fraction}`);
    return {
      kind: "amount",
      number: (sign || inner ? -size : size) / (unit === "%" ? 100 : 1) + 0,
    };
  }
  return undefined;
}

function writtenTime(text: string): WrittenValue | undefined {
  const [, hours, minutes] = /^(\d{1,3}):([0-5]\d)$/.exec(text) ?? [];
  return hours ? { kind: "time", hours: Number(hours) + Number(minutes) / 60 } : undefined;
}

const yearFirst = /^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})$/;
const yearLast = /^(\d{1,2})([-/.])(\d{1,2})\2(\d{4})$/;
/** Texts such as 5.1.26 are rather versions. */
const endsWithShortYear = /^(\d{1,2}\/\d{1,2}\/|\d{2}\.\d{2}\.)(\d{2})$/;
const months = "janfebmaraprmayjunjulaugsepoctnovdec";
const monthName = /^(?:(\d{1,2})\.? )?([a-z]{3})[a-z]*\.?(?: (\d{1,2}),?)? (\d{4})$/i;

function writtenDate(written: string): WrittenValue | undefined {
  const text = written.replace(
    endsWithShortYear,
    (_, day: string, year: string) => day + shortYear(Number(year)),
  );
  const [, year, , ...rest] = yearFirst.exec(text) ?? [];
  if (year) return date(year, rest[0]!, rest[1]!);
  const [, first, separator, second, fullYear] = yearLast.exec(text) ?? [];
  if (fullYear) {
    const dayFirst = date(fullYear, second!, first!);
    const monthFirst = separator === "." ? undefined : date(fullYear, first!, second!);
    const isUnclear = dayFirst && monthFirst && first !== second;
    return isUnclear ? { kind: "unclear date", dayFirst, monthFirst } : (dayFirst ?? monthFirst);
  }
  const [, before, name, after, namedYear] = monthName.exec(text) ?? [];
  const month = name ? months.indexOf(name.toLowerCase()) / 3 + 1 : 0;
  return before || after ? date(namedYear!, String(month), (before ?? after)!) : undefined;
}

/** Only days that there are. */
function date(year: string, month: string, day: string): WrittenDay | undefined {
  const parts = { year: Number(year), month: Number(month), day: Number(day) };
  const time = new Date(Date.UTC(parts.year, parts.month - 1, parts.day));
  const isDay = parts.year >= 1900 && time.getUTCMonth() + 1 === parts.month;
  return isDay && time.getUTCDate() === parts.day ? { kind: "date", ...parts } : undefined;
}
