// The one place that knows the number-format library. Everything else asks here:
// show a value with a code, split a code into its sections.

import { addLocale, format, getLocale, listLocales, tokenize } from "numfmt";
import { Recent } from "./recent";

export type FormatOptions = { date1904?: boolean };

/** What a date or time outside the calendar shows, like a number too wide for its column. */
export const outsideCalendar = "########";

const libraryOptions = {
  dateErrorNumber: false,
  dateSpanLarge: false,
  overflow: outsideCalendar,
};

/**
 * A code such as [$€-407] may name a language. It chooses how dates are written, never
 * the signs of numbers: 1,234.5 and 1.234,5 must not stand side by side.
 */
const numberSigns = {
  ...{ decimal: ".", group: ",", percent: "%", exponent: "E" },
  ...{ positive: "+", negative: "-" },
};
for (const tag of listLocales()) addLocale({ ...getLocale(tag), ...numberSigns }, tag);

/** Days between the first day of the 1900 and that of the 1904 date system. */
const days1904 = 1462;

/** Shows a value as SpreadsheetML defines. Fails for a code that can't be rendered. */
export function showValue(code: string, value: unknown, options: FormatOptions = {}): string {
  if (typeof value !== "number") return format(withKnownLanguages(code), value, libraryOptions);
  const known = codesOfNumbers.get(code) ?? codesOfNumbers.store(code, codeOfNumbers(code));
  return options.date1904 ? showIn1904(known, value) : format(known, value, libraryOptions);
}

const codesOfNumbers = new Recent<string>();

/** The code in the library's terms, for everything but texts. */
function codeOfNumbers(code: string): string {
  const inUpperCase = withKnownLanguages(code).replace(halfDay, (letters) => letters.toUpperCase());
  return splitSections(inUpperCase).map(withDateLanguage).join(";");
}

const halfDay = /a\/p|am\/pm/gi;

/** Languages under a second number, as files from Spain, Russia and Ukraine name theirs. */
const languageNumbers: Record<string, string> = { C0A: "40A", FC19: "419", FC22: "422" };

function withKnownLanguages(code: string): string {
  return code.replace(
    /-(C0A|FC19|FC22)\]/gi,
    (_, number: string) => `-${languageNumbers[number.toUpperCase()]}]`,
  );
}

/**
 * What a language changes in a date: "/" stands for its own sign, and some bend the month
 * after a day. [$-405]d/ mmmm shows "15. března", [$-405]mmmm alone "březen".
 */
function withDateLanguage(section: string): string {
  const [tag, language] = /\[\$[^\]-]*-([^\],]+)[^\]]*\]/.exec(section) ?? [];
  const locale = language && getLocale(language);
  const tokens = tokenize(section);
  const parts = tokens
    .filter(({ type }) => type === "DATETIME")
    .map(({ raw }) => raw.toLowerCase());
  if (!locale || parts.length === 0) return section;

  const separator = locale.format?.dateSep ?? "/";
  const isDayOfMonth = parts.includes("mmmm") && (parts.includes("d") || parts.includes("dd"));
  const bending = isDayOfMonth && bendingLanguages.find((name) => getLocale(name) === locale);
  return tokens
    .map(({ type, raw }) => {
      if (type === "SLASH") return `"${separator}"`;
      return bending && raw === tag ? `[$-${withBentMonths(bending)}]` : raw;
    })
    .join("");
}

const bendingLanguages = ["be", "cs", "fi", "hr", "hy", "lt", "pl", "ru", "sk", "uk"];

/** The library knows months by themselves only. Here the language gets a second set of them. */
function withBentMonths(language: string): string {
  const name = `${language}-ZZ`;
  const locale = getLocale(language)!;
  if (getLocale(name) === locale) {
    const dates = new Intl.DateTimeFormat(language, {
      day: "numeric",
      month: "long",
      timeZone: "UTC",
    });
    const bent = (_: string, month: number) =>
      dates.formatToParts(Date.UTC(2024, month)).find(({ type }) => type === "month")!.value;
    addLocale({ ...locale, mmmm: locale.mmmm.map(bent) as typeof locale.mmmm }, name);
  }
  return name;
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
