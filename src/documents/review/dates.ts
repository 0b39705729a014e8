// Dates of comments and changes. They stay texts, so that a file gets back exactly the date that
// it had.

/** As in 2024-05-31T09:00:00Z, with or without three digits of milliseconds. */
const dateForm =
  /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d{3})?Z$/;

/** A day that its month lacks is accepted: some programs write one. */
export function validDate(value: unknown): value is string {
  return typeof value === "string" && dateForm.test(value);
}

/** What stands for a date that nobody knows. */
const unknown = "1970-01-01T00:00:00Z";

/**
 * The date that a file gives. Some programs write none, a day that never was, a time without its
 * zone or in another one, or smaller parts of a second.
 */
export function readDate(given: string): string {
  const [, time = "", fraction = "", zone = "Z"] = fileForm.exec(given) ?? [];
  const date = fraction ? `${time}.${fraction.padEnd(3, "0").slice(0, 3)}` : time;
  if (zone === "Z") return validDate(`${date}Z`) ? `${date}Z` : unknown;
  const moment = new Date(date + zone);
  return Number.isNaN(moment.getTime()) ? unknown : moment.toISOString();
}

const fileForm = /^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)(?:\.(\d+))?(Z|[+-]\d\d:\d\d)?$/;

/** Unknown stays unknown, on the screen and in files. */
export function knownDate(date: string): string | undefined {
  return date === unknown ? undefined : date;
}
