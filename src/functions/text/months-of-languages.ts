// Days as any country writes them. A formula finds the same cells everywhere, so its conditions don't know
// in which language somebody wrote ">5. tammikuuta 2026", and mean a day by 1.12.25.

import { languagesOfBrowsers } from "../../core/model/user-language";
import { americanSpelling } from "../../workbook/formats/local-spelling";
import { writtenDate } from "./written-dates";
import type { WrittenNumber } from "./written-values";

/** 12AB34 is a code, for which nobody waits until all languages are asked. */
const dayAndYear = /^\d{1,4}\D*[^\da-z](?:\d\d?\D*[^\da-z])?\d{1,4}\D*$/i;

/** The Croatian October is the Polish November, so the fifth of "listopada" is unclear. */
export function dayInAnyLanguage(
  text: string,
  date1904: boolean,
): WrittenNumber | "unclear date" | undefined {
  if (!dayAndYear.test(text)) return undefined;
  const [date, ...others] = [...languagesOfBrowsers].flatMap((language) => {
    const read = writtenDate(text, date1904, { ...americanSpelling, dateSign: ".", language });
    return typeof read === "object" ? read : [];
  });
  return others.every(({ number }) => number === date!.number) ? date : "unclear date";
}
