// How people write numbers and dates in the language of their system, as the platform knows it.

import { numberLanguage, userLanguage } from "../../core/model/user-language";
import { datePartsIn } from "./date-names";

/** How people write in a country. */
export type Spelling = {
  language: string; // of the names of months
  decimalSign: "." | ",";
  groupSign: string; // between thousands
  hasLakhs?: boolean; // and then between hundreds: 1,23,456
  dateCode: string; // the number format of a whole date
  shortDateCode: string;
};

/** That of formulas, macros and files, too. */
export const americanSpelling: Spelling = {
  language: "en-US",
  decimalSign: ".",
  groupSign: ",",
  dateCode: "m/d/yyyy",
  shortDateCode: "m/d/yy",
};

export function spellingIn(language: string, languageOfNumbers = language): Spelling {
  const number = new Intl.NumberFormat(`${languageOfNumbers}-u-nu-latn`).formatToParts(1_234_567.5);
  const valuesOf = (wanted: Intl.NumberFormatPartTypes) =>
    number.flatMap(({ type, value }) => (type === wanted ? value : []));
  const dateCode = (options?: Intl.DateTimeFormatOptions) =>
    codeOf(datePartsIn(language, options)(Date.UTC(2026, 0, 5)));
  return {
    language,
    decimalSign: valuesOf("decimal")[0] === "," ? "," : ".",
    groupSign: valuesOf("group")[0] ?? "",
    hasLakhs: valuesOf("integer")[1]?.length === 2,
    dateCode: dateCode(),
    shortDateCode: dateCode({ dateStyle: "short" }),
  };
}

/** The number format that writes a date of digits so, without the word "year" behind it. */
function codeOf(date: readonly Intl.DateTimeFormatPart[]): string {
  return date
    .map(({ type, value }) =>
      type === "literal" ? value.replace(/\s*\p{L}.*/u, "") : type[0]!.repeat(value.length),
    )
    .join("");
}

export const localSpelling = spellingIn(userLanguage, numberLanguage);
