// Days whose month is written in any language. A formula finds the same cells in every country, so its
// conditions don't know in which one somebody wrote ">5. tammikuuta 2026".

import { languagesOfBrowsers } from "../../core/model/user-language";
import { datePartsIn } from "../../workbook/formats/date-names";
import { americanSpelling } from "../../workbook/formats/local-spelling";
import { writtenDate } from "./written-dates";
import type { WrittenNumber } from "./written-values";

/** The Croatian October is the Polish November, so the fifth of "listopada" is unclear. */
export function dayInAnyLanguage(
  text: string,
  date1904: boolean,
): WrittenNumber | "unclear date" | undefined {
  // In a text, 1.12.25 and 2025.12.1 may be codes. Whoever asks for what is above them means days.
  if (shortDay.test(text))
    return writtenDate(text, date1904, { ...americanSpelling, dateSign: "." });
  if (yearWithPoints.test(text)) return writtenDate(`${text}.`, date1904);
  if (!dayAndYear.test(text)) return undefined;
  const words = text.toLowerCase().match(word) ?? [];
  const languages = new Set(words.flatMap((word) => languagesWithMonth().get(word) ?? []));
  const [date, ...others] = [...languages].flatMap((language) => {
    const read = writtenDate(text, date1904, { ...americanSpelling, language });
    return typeof read === "object" ? read : [];
  });
  return others.every(({ number }) => number === date!.number) ? date : "unclear date";
}

const word = /[\p{L}\p{M}]+/gu;
const shortDay = /^\d\d?\.\d\d?\.\d\d$/;
const yearWithPoints = /^\d{4}(?:\.\d\d?){2}$/;
const dayAndYear = /^(?:\d\d?\D+\d{4}|\d{4}\D+\d\d?)\D*$/;

let known: ReadonlyMap<string, readonly string[]> | undefined;

/** Asking the platform for all of them takes a tenth of a second. */
function languagesWithMonth(): ReadonlyMap<string, readonly string[]> {
  if (known) return known;
  const languages = new Map<string, string[]>();
  for (const language of languagesOfBrowsers)
    for (const month of ["long", "short"] as const) {
      const partsOf = datePartsIn(language, { day: "numeric", month });
      for (let at = 0; at < 12; at++)
        for (const { type, value } of partsOf(Date.UTC(2026, at, 5))) {
          if (type !== "month") continue;
          const name = value.toLowerCase().replace(/\.$/, "");
          languages.set(name, [...(languages.get(name) ?? []), language]);
        }
    }
  return (known = languages);
}
