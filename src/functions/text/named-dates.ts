// Dates with words, such as 5 March 2026 and 2026年3月5日: in English and in the user's language.

import {
  americanSpelling,
  datePartsIn,
  type Spelling,
} from "../../workbook/formats/local-spelling";
import { shortYear } from "../dates/short-year";
import { dateNumber, thisYear } from "./date-number";
import type { WrittenNumber } from "./written-values";

export function namedDate(
  text: string,
  date1904: boolean,
  spelling: Spelling = americanSpelling,
): WrittenNumber | undefined {
  const [, day, name, year = ""] = /^(\d{1,2})-(\p{L}+)-(\d{4}|\d\d)$/u.exec(text) ?? [];
  if (!day) return spacedDate(text, date1904, spelling);
  const wholeYear = year.length === 2 ? shortYear(Number(year)) : year;
  const date = spacedDate(`${day} ${name} ${wholeYear}`, date1904, spelling);
  if (!date) return undefined;
  const code = date.code.replace(/\.? /g, "-").replace("yyyy", "y".repeat(year.length));
  return { ...date, code };
}

function spacedDate(
  text: string,
  date1904: boolean,
  { language, dayCode }: Spelling,
): WrittenNumber | undefined {
  for (const way of [...waysIn(language), ...waysIn("en-US"), ...waysIn("en-GB")]) {
    const { year, name = "", month, day } = way.pattern.exec(text)?.groups ?? {};
    if (!day) continue;
    const months = month ? [Number(month) - 1] : monthsNamed(name.toLowerCase(), way.names);
    if (months.length !== 1 || (!year && !dayCode)) continue;
    const isWhole = way.names[months[0]!]?.[0] === name.toLowerCase();
    if (!year && name && !isWhole && way.code.startsWith("m")) continue; // Mar 26 may be a month
    const date = { year: year ?? thisYear(), month: String(months[0]! + 1), day };
    const number = dateNumber(date, date1904);
    if (number === undefined) return undefined;
    const code = way.code
      .replace("mmmm", isWhole ? "mmmm" : "mmm")
      .replace(/\bd\b/, day.startsWith("0") ? "dd" : "d");
    const isForeign = way.isEnglish && !language.startsWith("en");
    return { number, code: isForeign ? `[$-409]${code}` : code };
  }
  return undefined;
}

/** "Sept" will do, "Ma" won't. */
function monthsNamed(written: string, names: readonly (readonly string[])[]): number[] {
  return [...names.keys()].filter(
    (month) => written.length >= 3 && names[month]!.some((name) => name.startsWith(written)),
  );
}

type Way = {
  pattern: RegExp;
  code: string; // with the whole name
  names: readonly (readonly string[])[]; // of each month the whole and the short one
  isEnglish: boolean;
};

const known = new Map<string, Way[]>();

function waysIn(language: string): readonly Way[] {
  const ways =
    known.get(language) ??
    ([{ year: "numeric" }, {}] as const).flatMap((year) =>
      (["long", "short"] as const).flatMap((month) => wayWith(month, year)),
    );
  known.set(language, ways);
  return ways;

  function wayWith(month: "long" | "short", year: { year?: "numeric" }): Way[] {
    const partsOf = (month: "long" | "short", at = 0) =>
      datePartsIn(language, { day: "numeric", month, ...year }, at);
    const nameOf = (parts: Intl.DateTimeFormatPart[]) =>
      parts
        .find(({ type }) => type === "month")!
        .value.toLowerCase()
        .replace(".", "");
    const parts = partsOf(month);
    if (!/\p{L}/u.test(parts.map(({ value }) => value).join(""))) return [];
    return [
      {
        pattern: new RegExp(`^${parts.map(patternOf).join("").replace(/ /g, "\\s")}$`, "iu"),
        code: parts.map(codeOf).join(""),
        names: Array.from({ length: 12 }, (_, at) => [
          nameOf(partsOf("long", at)),
          nameOf(partsOf("short", at)),
        ]),
        isEnglish: language.startsWith("en"),
      },
    ];
  }
}

function patternOf({ type, value }: Intl.DateTimeFormatPart): string {
  switch (type) {
    case "year":
      return String.raw`(?<year>\d{4})`;
    case "month":
      return /\d/.test(value)
        ? value.replace(/\d+/, String.raw`(?<month>\d{1,2})`)
        : String.raw`(?<name>[\p{L}\p{M}]+)\.?`;
    case "day":
      return String.raw`(?<day>\d{1,2})(?:er)?`; // 1er mars 2026
    default:
      return value
        .replace(/\s/g, " ")
        .replace(/[.,]/g, "[$&]?")
        .replace(/^\[\.\]\? $/, "(?:[.] ?| )") // 5.März
        .replace(/^ (\p{L}+\[.*)$/u, "(?: ?$1)?"); // in Bulgaria, a year may end so
  }
}

function codeOf({ type, value }: Intl.DateTimeFormatPart): string {
  if (type === "year") return "yyyy";
  if (type === "day") return "d";
  if (type === "month" && !/\d/.test(value)) return "mmmm";
  return value.replace(/[^\d.,]*\p{L}[^\d]*/u, '"$&"').replace(/\d+/, "m");
}
