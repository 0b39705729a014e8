// What people typed as amounts, times and dates are texts in their cells. Rows are sorted by what
// these mean: 9.1.2027 comes after 10.12.2026, and $12.00 after $9.00.

import { possibleNumbers, writtenValue } from "../../../functions/text/written-values";

/** Nothing unless each of them is a number or such a text. */
export function typedNumbers(
  typed: readonly (string | number)[],
  date1904: boolean,
): number[] | undefined {
  const texts = typed.map((value) => (typeof value === "string" ? writtenValue(value) : value));
  if (!texts.every((value) => value !== undefined)) return undefined;
  const isDayFirst = beginWithDay(typed);
  return texts.map((value) =>
    typeof value === "number" ? value : possibleNumbers(value, date1904)[isDayFirst ? 0 : 1],
  );
}

/** Whether dates such as 1/12/2026 begin with the day. Those beside them may tell. */
export function beginWithDay(typed: readonly (string | number)[]): boolean {
  const orders = typed.map((value) =>
    typeof value === "string" ? beginsWithDay(value) : undefined,
  );
  return orders.find((order) => order !== undefined) ?? isDayFirstHere();
}

/** Known of a date such as 25/12/2026, and of all with points. */
function beginsWithDay(text: string): boolean | undefined {
  const value = writtenValue(text);
  if (value?.kind !== "date") return undefined;
  if (/^\d{1,2}\./.test(text)) return true;
  const { day, month } = value;
  const first = Number.parseInt(text, 10);
  return day !== month && (first === day || first === month) ? first === day : undefined;
}

/** As the user's system writes dates. */
function isDayFirstHere(): boolean {
  const parts = new Intl.DateTimeFormat().formatToParts().map(({ type }) => type);
  return parts.indexOf("day") < parts.indexOf("month");
}
