// How people write numbers and dates in the language of their system.

import { userLanguage } from "../../core/model/user-language";
import { datePartsIn } from "./date-names";

/** How people write in a country. */
export type Spelling = {
  language: string; // of the names of months, and of TRUE where people type it
  decimalSign: "." | ",";
  groupSign: string; // between thousands
  hasLakhs?: boolean; // and then between hundreds: 1,23,456
  dateSign: string; // between day, month and year
  isDayFirst: boolean; // before the month
  dateCode: string; // the number format of a whole date
  shortDateCode: string;
  dayCode?: string; // of a day of this year; none where nobody knows when it was written
};

/** That of formulas, macros and files, too. */
export const americanSpelling: Spelling = {
  language: "en-US",
  decimalSign: ".",
  groupSign: ",",
  dateSign: "/",
  isDayFirst: false,
  dateCode: "m/d/yyyy",
  shortDateCode: "m/d/yy",
};

export function spellingIn(language: string): Spelling {
  // Austria has blanks between thousands only where no money is meant.
  const money = { style: "currency", currency: "EUR" } as const;
  const partsOf = (options?: Intl.NumberFormatOptions) =>
    new Intl.NumberFormat(`${language}-u-nu-latn`, options).formatToParts(1_234_567.5);
  const signOf = (type: "decimal" | "group", options?: Intl.NumberFormatOptions) =>
    partsOf(options).find((part) => part.type === type)?.value ?? "";
  const fifthOfJanuary = (options?: Intl.DateTimeFormatOptions) =>
    datePartsIn(language, options)(Date.UTC(2026, 0, 5));
  const date = fifthOfJanuary();
  const dayAndMonth = fifthOfJanuary({ day: "numeric", month: "numeric" });
  const order = dayAndMonth.map(({ type }) => type);
  return {
    language,
    decimalSign: signOf("decimal") === "," ? "," : ".",
    groupSign: signOf("group", money),
    hasLakhs: partsOf().filter(({ type }) => type === "integer")[1]!.value.length === 2,
    dateSign: date.find(({ type }) => type === "literal")?.value.trim() ?? "/",
    isDayFirst: order.indexOf("day") < order.indexOf("month"),
    dateCode: codeOf(date),
    shortDateCode: codeOf(fifthOfJanuary({ dateStyle: "short" })),
    dayCode: codeOf(dayAndMonth),
  };
}

/** The number format that writes a date of digits so. */
function codeOf(date: readonly Intl.DateTimeFormatPart[]): string {
  return date
    .map(({ type, value }) =>
      type === "day" || type === "month" || type === "year"
        ? type[0]!.repeat(value.length)
        : value.replace(/\p{L}+/gu, '"$&"'),
    )
    .join("");
}

export const localSpelling = spellingIn(userLanguage);
