// How people write numbers and dates in the language of their system.

import { numberLanguage, userLanguage } from "../../core/model/user-language";
import type { NumberSigns } from "../model/workbook-model";
import { datePartsIn } from "./date-names";

/** How people write in a country. */
export type Spelling = NumberSigns & {
  language: string; // of the names of months, and of TRUE where people type it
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

export function spellingIn(language: string, languageOfNumbers = language): Spelling {
  const fifthOfJanuary = (options?: Intl.DateTimeFormatOptions) =>
    datePartsIn(language, options)(Date.UTC(2026, 0, 5));
  const date = fifthOfJanuary();
  const dayAndMonth = fifthOfJanuary({ day: "numeric", month: "numeric" });
  // South Africans write 2027/01/05, and with 5/1/2027 they mean the fifth of January, as they say it.
  const isYearFirst = date.find(({ type }) => type !== "literal")?.type === "year";
  const spoken = isYearFirst ? fifthOfJanuary({ day: "numeric", month: "long" }) : date;
  const order = spoken.map(({ type }) => type);
  return {
    language,
    ...numberSignsIn(languageOfNumbers),
    dateSign: date.find(({ type }) => type === "literal")?.value.trim() ?? "/",
    isDayFirst: order.indexOf("day") < order.indexOf("month"),
    dateCode: codeOf(date),
    shortDateCode: codeOf(fifthOfJanuary({ dateStyle: "short" })),
    dayCode: codeOf(dayAndMonth),
  };
}

function numberSignsIn(language: string): NumberSigns {
  const partsOf = (options?: Intl.NumberFormatOptions) =>
    new Intl.NumberFormat(`${language}-u-nu-latn`, options).formatToParts(1_234_567.5);
  const signOf = (type: "decimal" | "group", parts: readonly Intl.NumberFormatPart[]) =>
    parts.find((part) => part.type === type)?.value ?? "";
  const number = partsOf();
  const money = partsOf({ style: "currency", currency: "EUR" });
  const decimalSign = signOf("decimal", number) === "," ? "," : ".";
  // Austria has blanks between thousands only where no money is meant. Danes who write English have
  // another decimal sign there, so that its group sign is none of theirs.
  const isLikeMoney = signOf("decimal", money) === decimalSign;
  return {
    decimalSign,
    groupSign: signOf("group", isLikeMoney ? money : number),
    hasLakhs: number.filter(({ type }) => type === "integer")[1]!.value.length === 2,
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

export const localSpelling = spellingIn(userLanguage, numberLanguage);
