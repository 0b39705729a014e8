// Dates of comments and changes. They stay texts and never pass through a date
// object, so a file gets back exactly the date that it had.

/** As in 2024-05-31T09:00:00Z, with or without three digits of milliseconds. */
const dateForm =
  /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d{3})?Z$/;

/** A day that its month lacks is accepted: some programs write one. */
export function validDate(value: unknown): value is string {
  return typeof value === "string" && dateForm.test(value);
}

/**
 * The date that a file gives. Some programs write none, a day that never was, or a time without
 * its zone.
 */
export function readDate(given: string): string {
  return [given, `${given}Z`].find(validDate) ?? "1970-01-01T00:00:00Z";
}
