// Cuts a written date into its pieces, by the words that people of a language write into dates.

import { monthsInFiles } from "../../workbook/formats/date-languages";
import { dateNames, datePartsIn } from "../../workbook/formats/date-names";

export type DatePiece = {
  kind: (typeof kinds)[number];
  text: string;
  name?: DateName;
  unitOf?: DatePart; // 年 stands behind a year
};

export type DatePart = (typeof dateParts)[number];
const dateParts = ["year", "month", "day"] as const;

export type DateName = {
  place: number; // of a month from 0, or of a weekday from 0 for Sunday
  isWhole: boolean; // "March" and not "Mar"
};

const kinds = ["number", "sign", "ordinal", "unit", "month", "weekday", "other"] as const;

/** Nothing for a text with any other word. */
export function datePieces(text: string, language: string): DatePiece[] | undefined {
  return /\p{L}/u.test(text) ? wordedPieces(text, language) : digitPieces(text);
}

function digitPieces(text: string): DatePiece[] {
  return text
    .split(/(\d+)/)
    .map((text, at) => ({ kind: at % 2 === 1 ? "number" : "sign", text }) as const)
    .filter(({ text }) => text !== "");
}

function wordedPieces(text: string, language: string): DatePiece[] | undefined {
  const { pattern, months, weekdays, units } = wordsOf(language);
  const pieces: DatePiece[] = [];
  let end = 0;
  for (const { 0: found, index, groups } of text.matchAll(pattern)) {
    if (index !== end) return undefined;
    end += found.length;
    const kind = kinds.find((kind) => groups![kind] !== undefined)!;
    const name = { month: months, weekday: weekdays }[kind as string]?.get(found.toLowerCase());
    const unitOf = kind === "unit" ? units.get(found) : undefined;
    pieces.push({ kind, text: found, ...(name && { name }), ...(unitOf && { unitOf }) });
  }
  return end === text.length ? pieces : undefined;
}

type Names = ReadonlyMap<string, DateName>; // by their small letters
type Words = {
  pattern: RegExp;
  months: Names;
  weekdays: Names;
  units: ReadonlyMap<string, DatePart>;
};

const known = new Map<string, Words>();

function wordsOf(language: string): Words {
  let words = known.get(language);
  if (!words) known.set(language, (words = readWords(language)));
  return words;
}

/** The platform writes some months in several ways, and other programs in one more. */
function readWords(language: string): Words {
  const own = dateNames(language);
  const dates = (["full", "long", "medium"] as const).map((dateStyle) => {
    const partsOf = datePartsIn(language, { dateStyle });
    return Array.from({ length: 12 }, (_, month) => partsOf(Date.UTC(2026, month, 5)));
  });
  const monthsInDates = dates.map((months) =>
    months.map((parts) => parts.find(({ type }) => type === "month")!.value.replace(/\.$/, "")),
  );
  const months = namesOf(
    own.daysOfMonths,
    ...[own.shortMonths, ...monthsInDates, monthsInFiles(language), own.months],
  );
  const weekdays = namesOf(own.weekdays, own.shortWeekdays);
  const { units, others } = wordsBesideNames(dates.flat());
  const pattern = [
    String.raw`(?<number>\d+)|(?<sign>[^\p{L}\d]+)|(?<ordinal>(?<=\d)(?:st|nd|rd|th|er|º)(?!\p{L}))`,
    `(?<unit>(?<=\\d)(?:${oneOf(units.keys())}))`,
    `(?:(?<month>${oneOf(months.keys())})|(?<weekday>${oneOf(weekdays.keys())}))(?![\\p{L}\\p{M}])`,
    `(?<other>${oneOf(others)})`,
  ];
  return { pattern: new RegExp(pattern.join("|"), "giu"), months, weekdays, units };
}

/** Units stand right behind a number, such as 年. Others are such as "de" in Spanish. */
function wordsBesideNames(dates: readonly (readonly Intl.DateTimeFormatPart[])[]) {
  const units = new Map<string, DatePart>();
  const others = new Set<string>();
  for (const parts of dates)
    parts.forEach(({ type, value }, at) => {
      const [, digits, word] = /^(\d*)\P{L}*(\p{L}+)/u.exec(value) ?? [];
      if (!word || (type !== "literal" && !digits)) return;
      const before = digits ? type : parts[at - 1]?.type; // 3월 is one part
      const unitOf = dateParts.find((part) => part === before);
      if (unitOf && /^[\p{L}\d]/u.test(value)) units.set(word, unitOf);
      else others.add(word);
    });
  return { units, others };
}

function namesOf(whole: readonly string[], ...others: (readonly string[])[]): Names {
  const names = new Map<string, DateName>();
  for (const list of [whole, ...others])
    list.forEach((name, place) => {
      const key = name.toLowerCase();
      const isWord = /^\p{L}/u.test(name);
      if (isWord && !names.has(key)) names.set(key, { place, isWhole: list === whole });
    });
  return names;
}

/** Longer ones first, or "mars" would be "mar" and a letter too many. */
function oneOf(words: Iterable<string>): string {
  const patterns = [...new Set(words)].sort((one, other) => other.length - one.length);
  return patterns.join("|").replaceAll(".", String.raw`\.`) || "(?!)";
}
