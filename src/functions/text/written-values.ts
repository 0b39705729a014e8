// Amounts, times and dates as people write them, into cells and into conditions such as ">5%".
// Codes, versions and telephone numbers are none.

import type { Spelling } from "../../workbook/formats/local-spelling";
import type { SignPlace } from "./amount-parts";
import { plainDigits } from "./plain-digits";
import { writtenAmount } from "./written-amounts";
import { writtenDate } from "./written-dates";
import { moment, writtenMeasuredTime, writtenTime } from "./written-times";

export type WrittenNumber = {
  number: number;
  code: string; // the number format that shows it as it is written, but for this sign
  sign?: { text: string; place: SignPlace };
};

/** A date such as 5/6/2024 is unclear where nobody knows who wrote it. */
export function writtenNumber(
  written: string,
  date1904: boolean,
  spelling?: Spelling,
): WrittenNumber | "unclear date" | undefined {
  const text = plainDigits(written.trim(), spelling?.language);
  if (!/\d/.test(text)) return undefined;
  const [, day, between, time] = moment.exec(text) ?? [];
  if (!day) {
    return (
      writtenAmount(text, spelling) ??
      writtenTime(text) ??
      writtenMeasuredTime(text, spelling) ??
      writtenDate(text, date1904, spelling)
    );
  }
  const date = writtenDate(day, date1904, spelling);
  const hours = writtenTime(time!);
  if (typeof date !== "object" || !hours || hours.number >= 1) return hours && date;
  return {
    number: date.number + hours.number,
    code: `${date.code}${between === "T" ? "\\T" : " "}${hours.code.replace(/[[\]]/g, "")}`,
  };
}
