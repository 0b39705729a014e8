// When appointments and tasks are. Their dates come from servers, files and forms: some
// name a moment, others only a day, which is that day wherever one reads it.

const day = /^(\d{4})-(\d\d)-(\d\d)$/;
const midnightInUtc = /T00:00:00(\.0+)?(Z|\+00:00)$/;
const moment = /^[+-]?\d{4,6}-\d\d-\d\d[T ]\d\d/;

/**
 * Milliseconds since 1970, or NaN where the value is no date. With `dateOnly`, which is an
 * appointment's `all_day`, midnight in UTC stands for its day, too.
 */
export function calendarTime(value: unknown, dateOnly: unknown = false): number {
  if (typeof value !== "string") return NaN;
  const [, year, month, date] = day.exec(dateOnly ? value.replace(midnightInUtc, "") : value) ?? [];
  if (year) return localMidnight(Number(year), Number(month), Number(date));
  return moment.test(value) ? Date.parse(value) : NaN;
}

/** NaN for the 31st of February. */
function localMidnight(year: number, month: number, date: number): number {
  const midnight = new Date(2000, 0, 1);
  midnight.setFullYear(year, month - 1, date);
  return midnight.getMonth() === month - 1 && midnight.getDate() === date
    ? midnight.getTime()
    : NaN;
}
