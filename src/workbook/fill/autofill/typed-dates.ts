// Dates that people typed are texts. AutoFill continues them as dates, in their own spelling.

import { type DateParts, serialDateParts } from "../../../functions/dates/date-serials";
import { shortYear } from "../../../functions/dates/short-year";
import { beginWithDay, typedNumbers } from "../../edits/cells/typed-numbers";
import type { AutoFillType } from "../autofill-types";
import { laneGenerator } from "./lane-generator";
import { type LaneGenerator, type SeedCells, seedPlace } from "./seed-place";

/**
 * The group \1 demands the same sign twice within a text: 1/2/2027 fits, 1/2-2027 doesn't.
 */
const yearLast = /^\d{1,2}([./-])\d{1,2}\1(\d{4}|\d{2})$/;
const yearFirst = /^\d{4}([./-])\d{1,2}\1\d{1,2}$/;

/** Nothing unless all starting cells are such dates, with the same signs in between. */
export function typedDateGenerator(
  seeds: SeedCells,
  type: AutoFillType,
  date1904: boolean,
): LaneGenerator | undefined {
  // A blank or formula cell becomes the empty text, which fits neither pattern, so a single one
  // ends the attempt.
  const texts = seeds.map((cell) => (cell?.formula ? "" : String(cell?.value ?? "").trim()));
  const spelling = spellingOf(texts);
  const numbers = spelling && typedNumbers(texts, date1904);
  if (!numbers) return undefined;
  const format = { numberFormat: "date" } as const;
  const dates = numbers.map((value) => ({ value, type: "number" as const, format }));
  const generate = laneGenerator(dates, type, date1904);
  return (position) => {
    // The lane continues by serial numbers, while the seed at the same phase supplies the cell.
    // Without a next value that cell is passed on alone.
    const cell = seeds[seedPlace(position, seeds.length).phase];
    const { value } = generate(position);
    if (value === undefined) return { cell };
    return { cell, value: spelledDate(serialDateParts(value, date1904), spelling), type: "text" };
  };
}

type Spelling = {
  sign: string;
  order: ("year" | "month" | "day")[];
  hasShortYear: boolean;
  dayDigits: number; // at least, also of months
};

function spellingOf(texts: readonly string[]): Spelling | undefined {
  const way = [yearLast, yearFirst].find((way) => texts.every((text) => way.test(text)));
  // Each pattern only compares signs within one text. The set compares them across texts, so
  // 1/2/2027 beside 1.3.2027 gives two signs and is refused.
  const signs = new Set(texts.map((text) => way?.exec(text)![1]!));
  if (!way || signs.size > 1) return undefined;
  const [sign] = [...signs] as [string];
  if (way === yearFirst)
    return { sign, order: ["year", "month", "day"], hasShortYear: false, dayDigits: 2 };
  // The first text alone decides on short years. For days and months one leading zero anywhere is
  // enough: 1/05/2027 makes all of them two digits wide.
  return {
    sign,
    order: beginWithDay(texts) ? ["day", "month", "year"] : ["month", "day", "year"],
    hasShortYear: way.exec(texts[0]!)![2]!.length === 2,
    // A text such as 1.1.27 would be no date.
    dayDigits: texts.some((text) => /^0|\D0|^\d\d\.\d\d\.\d\d$/.test(text)) ? 2 : 1,
  };
}

function spelledDate(date: DateParts, { sign, order, hasShortYear, dayDigits }: Spelling): string {
  // Two digits are kept only while shortYear leads them back to the same year. Otherwise the year
  // is written in full, as it would be read as another.
  const isShort = hasShortYear && shortYear(date.year % 100) === date.year;
  const parts = order.map((part) =>
    part === "year"
      ? String(isShort ? date.year % 100 : date.year).padStart(2, "0")
      : String(date[part]).padStart(dayDigits, "0"),
  );
  return parts.join(sign);
}
