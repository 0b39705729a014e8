// The names of months and days in the languages of number formats: the one that a code names, as
// [$-405] does, or else the user's. The library knows most of them; what it is missing is added here.

import { addLocale, getLocale, listLocales, tokenize } from "numfmt";
import { placeholdersOf } from "./date-code";
import { dateNames } from "./date-names";
import type { Spelling } from "./local-spelling";

/** In every language, or 1,234.5 and 1.234,5 would stand side by side. */
const numberSigns = {
  decimal: ".",
  group: ",",
  percent: "%",
  exponent: "E",
  positive: "+",
  negative: "-",
};
let areSignsShared = false;

/** Preparing the languages takes longer than loading the rest of a macro's thread. */
function shareNumberSigns(): void {
  if (areSignsShared) return;
  areSignsShared = true;
  const languages = listLocales().filter((tag) => !signLanguages.has(tag));
  for (const tag of languages) addLocale({ ...getLocale(tag), ...numberSigns }, tag);
}

/** English, but for the signs of its numbers. */
const signLanguages = new Map<string, string>();

export function languageWithSigns({ decimalSign, groupSign }: Spelling): string {
  const signs = decimalSign + groupSign;
  for (const [language, known] of signLanguages) if (known === signs) return language;
  const language = `en-Z${String.fromCharCode(65 + signLanguages.size)}`;
  addLocale({ ...getLocale("en")!, decimal: decimalSign, group: groupSign }, language);
  signLanguages.set(language, signs);
  return language;
}

/** Languages under a second number, as files from Spain, Russia and Ukraine name theirs. */
const languageNumbers: Record<string, string> = { C0A: "40A", FC19: "419", FC22: "422" };

export function withKnownLanguages(code: string): string {
  if (!code.includes("[$")) return code;
  shareNumberSigns();
  return code.replace(
    /-(C0A|FC19|FC22)\]/gi,
    (_, number: string) => `-${languageNumbers[number.toUpperCase()]}]`,
  );
}

const namedPart = /m{3,}|d{3,}/i;

/** A code without a language of its own takes the names from this one. */
export function withNamesIn(language: string, code: string): string {
  const isNamed = !code.includes("[$-") && namedPart.test(placeholdersOf(code));
  return isNamed && !language.startsWith("en") ? `[$-${withOwnNames(language)}]${code}` : code;
}

const ownNames = "own-";
const bentNames = "bent-";

/** Of the two sets that the library gets, the second has the months behind a day. */
function withOwnNames(language: string): string {
  const tag = language.replaceAll("-", "");
  if (!ownLanguages.has(tag)) {
    ownLanguages.add(tag);
    const known = getLocale(libraryLanguage(language) ?? "en")!;
    const own = dateNames(language);
    // Where a language counts its months, the library has words all the same.
    const named = <Names extends readonly string[]>(own: readonly string[], known: Names) =>
      own.every((name) => /\p{L}/u.test(name)) ? (own as Names) : known;
    const names = {
      ...{ ...known, ...numberSigns },
      ...{ mmmm: named(own.months, known.mmmm), mmm: named(own.shortMonths, known.mmm) },
      ...{ dddd: named(own.weekdays, known.dddd), ddd: named(own.shortWeekdays, known.ddd) },
    };
    addLocale(names, ownNames + tag);
    addLocale({ ...names, mmmm: named(own.daysOfMonths, names.mmmm) }, bentNames + tag);
  }
  return ownNames + tag;
}

const ownLanguages = new Set<string>();

function libraryLanguage(language: string): string | undefined {
  return [language, language.replace(/-.*/, "")].find((name) => getLocale(name));
}

/**
 * What a language changes in a date: "/" stands for its own sign, and some bend the month
 * after a day. [$-405]d/ mmmm shows "15. března", [$-405]mmmm alone "březen".
 */
export function withDateLanguage(section: string): string {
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
  const named = bending ? withOwnNames(bending) : language;
  const shown = isDayOfMonth ? named.replace(ownNames, bentNames) : language;
  return tokens
    .map(({ type, raw }) => {
      if (type === "SLASH") return `"${separator}"`;
      return raw === tag ? raw.replace(language, shown) : raw;
    })
    .join("");
}

/** They say "15. března" and "březen". */
const bendingLanguages = ["cs", "fi", "hr", "lt", "pl", "ru", "sk", "uk"];
