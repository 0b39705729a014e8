// Dates under a mask such as dd/mm/yyyy hh:nn.

import { datePart, monthName, weekdayName } from "../library/date-arithmetic";
import { coerceDate, dateParts, type DateParts, dateText } from "../values/dates";
import type { VbaFloat } from "../values/numbers";
import type { VbaValue } from "../values/vba-value";
import { displayVbaDateTime } from "./display-formats";
import { openText, type Section, shownText } from "./mask";

/**
 * What a piece may draw on. It is put together anew for each piece found, because afterHour
 * depends on the piece before it.
 */
type Shown = {
  readonly date: VbaFloat;
  readonly parts: DateParts;
  readonly firstDay: number;
  readonly firstWeek: number;
  readonly locale: string | undefined;
  readonly hour: number; // as the mask counts it
  /** An m stands right behind the hour, and means minutes. */
  readonly afterHour: boolean;
};

const two = (number: number) => String(number).padStart(2, "0");
/**
 * Takes the hour from parts and not from the field hour, which may already be on the twelve-hour
 * clock and no longer tells morning from afternoon.
 */
const half = ({ parts }: Shown, am: string, pm: string) => (parts.hour < 12 ? am : pm);
const part =
  (interval: string) =>
  ({ date, firstDay, firstWeek }: Shown) =>
    String(datePart(interval, date, firstDay, firstWeek));
/**
 * The format is a number of displayVbaDateTime: 1 long date, 2 short date, 3 long time.
 */
const named =
  (format: number) =>
  ({ date, locale }: Shown) =>
    displayVbaDateTime(date, format, locale);

/** The first that fits is taken. */
const pieces: readonly (readonly [string, (shown: Shown) => string])[] = [
  ["am/pm", (shown) => half(shown, "AM", "PM")],
  ["a/p", (shown) => half(shown, "A", "P")],
  ["ampm", (shown) => half(shown, "AM", "PM")],
  ["dddddd", named(1)],
  ["ddddd", named(2)],
  ["dddd", ({ parts }) => weekdayName(parts.weekday)],
  ["ddd", ({ parts }) => weekdayName(parts.weekday, true)],
  ["dd", ({ parts }) => two(parts.day)],
  ["d", ({ parts }) => String(parts.day)],
  ["mmmm", ({ parts }) => monthName(parts.month)],
  ["mmm", ({ parts }) => monthName(parts.month, true)],
  ["mm", ({ parts, afterHour }) => two(afterHour ? parts.minute : parts.month)],
  ["m", ({ parts, afterHour }) => String(afterHour ? parts.minute : parts.month)],
  ["yyyy", ({ parts }) => String(parts.year).padStart(4, "0")],
  ["yy", ({ parts }) => two(parts.year % 100)],
  ["y", part("y")],
  ["ww", part("ww")],
  ["w", part("w")],
  ["hh", ({ hour }) => two(hour)],
  ["h", ({ hour }) => String(hour)],
  ["nn", ({ parts }) => two(parts.minute)],
  ["n", ({ parts }) => String(parts.minute)],
  ["ss", ({ parts }) => two(parts.second)],
  ["s", ({ parts }) => String(parts.second)],
  ["ttttt", named(3)],
  ["q", part("q")],
  ["c", ({ date }) => dateText(date)],
];

export type WeekOptions = { readonly firstDay: number; readonly firstWeek: number };

/**
 * Goes through the mask from left to right. At each position the first fitting piece is written
 * and skipped as a whole; a token that starts none is copied.
 */
export function dateMask(
  value: VbaValue,
  tokens: Section,
  { firstDay, firstWeek }: WeekOptions,
  locale?: string,
): string {
  const date = coerceDate(value);
  const parts = dateParts(date);
  // Settled for the whole mask beforehand, since the marker may stand behind the hour that it
  // changes. With a marker 15 becomes 3, and both 0 and 12 become 12.
  const hour = /am\/pm|a\/p|ampm/i.test(openText(tokens)) ? parts.hour % 12 || 12 : parts.hour;
  let text = "";
  // The last piece written. Copied tokens leave it alone, so in hh:mm the colon doesn't hide the
  // hour from the mm.
  let before = "";
  for (let at = 0; at < tokens.length;) {
    const run = openRun(tokens, at);
    // Longer forms stand before their own beginnings in the list, or mmmm would be read as mm
    // twice. At a quoted token the run is empty and nothing fits.
    const piece = pieces.find(([form]) => run.toLowerCase().startsWith(form));
    if (!piece) {
      text += tokens[at++]!.value;
      continue;
    }
    const [form, show] = piece;
    const afterHour = before === "h" || before === "hh";
    const shown = show({ date, parts, firstDay, firstWeek, locale, hour, afterHour });
    const written = run.slice(0, form.length);
    // Only the morning and afternoon forms take their case from the mask: am/pm gives pm, AM/PM
    // gives PM, and a mixed spelling stays in capitals.
    const isLower = form.startsWith("a") && written === written.toLowerCase();
    text += isLower ? shown.toLowerCase() : shown;
    before = form;
    // Counts characters of the form as tokens, so an unquoted token has to hold exactly one
    // character.
    at += form.length;
  }
  return text;
}

/** The characters from there that aren't quoted. */
function openRun(tokens: Section, start: number): string {
  // Cutting at the next quoted token keeps a piece from reaching across it.
  const rest = tokens.slice(start);
  const end = rest.findIndex(({ literal }) => literal);
  return shownText(end < 0 ? rest : rest.slice(0, end));
}
