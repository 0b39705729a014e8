// Shows values with number format codes, and splits codes into their sections. Only this
// module and `date-languages`, which helps it, know the number-format library.

import { format, tokenize } from "numfmt";
import { isDateCode } from "./date-code";
import {
  languageWithSigns,
  withDateLanguage,
  withKnownLanguages,
  withNamesIn,
} from "./date-languages";
import { americanSpelling, type Spelling } from "./local-spelling";
import { Recent } from "./recent";

export type FormatOptions = {
  date1904?: boolean;
  spelling?: Spelling; // American when absent, as in formulas
};

/** What a date or time outside the calendar shows, like a number too wide for its column. */
export const outsideCalendar = "########";

const libraryOptions = {
  dateErrorNumber: false,
  dateSpanLarge: false,
  overflow: outsideCalendar,
};

/** Days between the first day of the 1900 and that of the 1904 date system. */
const days1904 = 1462;

/** Shows a value as SpreadsheetML defines. Fails for a code that can't be rendered. */
export function showValue(
  code: string,
  value: unknown,
  { date1904, spelling = americanSpelling }: FormatOptions = {},
): string {
  if (typeof value !== "number") return format(withKnownLanguages(code), value, libraryOptions);
  const { known, isDate } = codeOfNumbers(code, spelling);
  if (isDate) return date1904 ? showIn1904(known, value) : format(known, value, libraryOptions);
  if (spelling === americanSpelling) return format(known, value, libraryOptions);
  return format(known, value, {
    ...libraryOptions,
    locale: languageWithSigns(spelling),
    grouping: spelling.hasLakhs ? [3, 2] : [3, 3],
  });
}

type KnownCode = { known: string; isDate: boolean };

const codesOfNumbers = new Recent<KnownCode>();

/** The code in the library's terms, for everything but texts. */
function codeOfNumbers(code: string, spelling: Spelling): KnownCode {
  const key = spelling.language + code;
  return codesOfNumbers.get(key) ?? codesOfNumbers.store(key, knownCode(code, spelling));
}

function knownCode(code: string, spelling: Spelling): KnownCode {
  const isDate = isDateCode(code);
  const inUpperCase = withKnownLanguages(code).replace(halfDay, (letters) => letters.toUpperCase());
  const known = splitSections(inUpperCase)
    .map((section) => withDateLanguage(withNamesIn(spelling.language, section)))
    .join(";");
  return {
    known: isDate || spelling === americanSpelling ? known : withoutLanguages(known),
    isDate,
  };
}

/** They would bring signs of their own. */
function withoutLanguages(code: string): string {
  return code.replace(/\[\$([^\]-]*)-[^\]]*\]/g, (_, currency) => currency && `[$${currency}]`);
}

const halfDay = /a\/p|am\/pm/gi;

/** A piece of a code: a digit, a date field, a text. `value` is what a quoted or bracketed one holds. */
export type FormatToken = { type: string; raw: string; value: unknown };

export function formatTokens(code: string): FormatToken[] {
  return tokenize(code).map(({ type, raw, value }) => ({ type, raw, value }));
}

/** The sections of a code, split at each ";" that is no literal text. */
export function splitSections(code: string): string[] {
  const sections = [""];
  for (const token of tokenize(code)) {
    if (token.type === "BREAK") sections.push("");
    else sections[sections.length - 1] += token.raw;
  }
  return sections;
}

/**
 * The library counts days from 1900 only. A serial of the 1904 system is moved
 * there, but only once its section is chosen: moving changes its sign and size.
 */
function showIn1904(code: string, value: number): string {
  const sections = numericSections.get(code) ?? numericSections.store(code, readSections(code));
  const section = chooseSection(sections, value);
  if (!section?.showsCalendar) return format(code, value, libraryOptions);
  return format(section.code, Math.abs(value) + days1904, libraryOptions);
}

type NumericSection = {
  code: string; // without its condition
  condition?: { comparison: string; limit: number };
  showsCalendar: boolean;
};

const numericSections = new Recent<NumericSection[]>();

function readSections(code: string): NumericSection[] {
  return splitSections(code)
    .slice(0, 3)
    .filter((section, index) => index === 0 || !/@/.test(section))
    .map((section) => {
      const [text = "", comparison, limit] = /\[([<>=]{1,2})(-?[\d.]+)\]/.exec(section) ?? [];
      return {
        code: section.replace(text, ""),
        ...(comparison && { condition: { comparison, limit: Number(limit) } }),
        showsCalendar: showsCalendar(section),
      };
    });
}

/** Elapsed time counts from zero in both systems. */
function showsCalendar(section: string): boolean {
  const types = new Set(tokenize(section).map((token) => token.type));
  return types.has("DATETIME") && !types.has("DURATION");
}

function chooseSection(sections: NumericSection[], value: number): NumericSection | undefined {
  return sections.find(({ condition }, index) => {
    if (condition) return compare(value, condition.comparison, condition.limit);
    if (index === sections.length - 1) return true;
    if (index === 0) return sections.length === 2 ? value >= 0 : value > 0;
    return value < 0;
  });
}

function compare(value: number, comparison: string, limit: number): boolean {
  switch (comparison) {
    case "<":
      return value < limit;
    case "<=":
      return value <= limit;
    case ">":
      return value > limit;
    case ">=":
      return value >= limit;
    case "<>":
      return value !== limit;
    default:
      return value === limit;
  }
}
