// Days that stand in a file as text, such as 05/01/2027. To macros that is the first of May, and to people
// who write the day first, the fifth of January. What a macro writes itself, it reads as it means it. So a
// run remembers which of these texts its macro has from the file, and lets none of them pass for a day.

import { localSpelling } from "../../workbook/formats/local-spelling";
import { monthNames, parseDateText } from "../runtime/values/dates";
import { vbaCompileError } from "../runtime/values/failures";
import { isVbaArray, type VbaValue } from "../runtime/values/vba-value";

const twoNumbersAndYear = /\b(\d\d?)[-/.](\d\d?)[-/.](?:\d{4}|\d\d)\b/g;

export class WrittenDays {
  readonly #unclear = new Set<string>();

  /** All that a macro reads passes here, and stays as it is. */
  noted(value: VbaValue): VbaValue {
    if (localSpelling.isDayFirst) this.#note(value);
    return value;
  }

  #note(value: VbaValue): void {
    if (isVbaArray(value)) for (let at = 0; at < value.length; at++) this.#note(value.valueAt(at));
    if (typeof value === "string")
      for (const { digits, first, second } of daysIn(value))
        if (first !== second && isMonth(first) && isMonth(second)) this.#unclear.add(digits);
  }

  /** Ends the run when the value is to be a day. */
  assertClear(value: VbaValue): void {
    if (this.#unclear.size === 0 || typeof value !== "string") return;
    const day = daysIn(value).find(({ digits }) => this.#unclear.has(digits));
    if (!day) return;
    parseDateText(value); // a text that is no date fails as any other
    const { text, first, second } = day;
    throw vbaCompileError(
      `To macros, ${text} is ${monthNames[first - 1]} ${second} and not ${monthNames[second - 1]} ${first}. Have the macro use the Value of a date, or write dates as 2027-12-31.`,
    );
  }
}

const isMonth = (number: number) => number >= 1 && number <= 12;

function daysIn(text: string) {
  return [...text.matchAll(twoNumbersAndYear)].map(([text, first, second]) => ({
    text,
    digits: text.replace(/\D/g, "/"), // macros replace the points of 05.01.2027
    first: Number(first),
    second: Number(second),
  }));
}
