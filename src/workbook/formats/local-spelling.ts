// How people write numbers and dates in the language of their system.

import { userLanguage } from "../../core/model/user-language";

/** How people write in a country. */
export type Spelling = {
  decimalSign: "." | ",";
  groupSign: string; // between thousands
  dateSign: string; // between day, month and year
  isDayFirst: boolean;
};

export const americanSpelling: Spelling = {
  decimalSign: ".",
  groupSign: ",",
  dateSign: "/",
  isDayFirst: false,
};

export function spellingIn(language: string): Spelling {
  const number = new Intl.NumberFormat(language).formatToParts(1_234_567.5);
  const date = new Intl.DateTimeFormat(language).formatToParts();
  const signOf = (parts: Intl.NumberFormatPart[], type: string) =>
    parts.find((part) => part.type === type)?.value ?? "";
  const order = date.map(({ type }) => type);
  return {
    decimalSign: signOf(number, "decimal") === "," ? "," : ".",
    groupSign: signOf(number, "group"),
    dateSign: date.find(({ type }) => type === "literal")?.value.trim() ?? "/",
    isDayFirst: order.indexOf("day") < order.indexOf("month"),
  };
}

export const localSpelling = spellingIn(userLanguage);

export function dateCode({ dateSign, isDayFirst }: Spelling): string {
  return [...(isDayFirst ? ["d", "m"] : ["m", "d"]), "yyyy"].join(dateSign);
}
