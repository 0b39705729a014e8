// Turns an ISO date, with or without a time, into the serial number that worksheets
// keep. Only dates that a worksheet can hold exactly are taken.

export type WorksheetDate = {
  serial: number; // days, the time as a fraction of a day
  hasTime: boolean;
};

const form =
  /^([0-9]{4})-([0-9]{2})-([0-9]{2})(?:T([0-9]{2}):([0-9]{2})(?::([0-9]{2})(?:\.([0-9]{1,7}))?)?Z?)?$/;

export function strictWorksheetDate(raw: string, date1904 = false): WorksheetDate {
  if (typeof raw !== "string" || raw.length > 64 || typeof date1904 !== "boolean")
    throw new Error("Invalid Strict workbook date. The original is unchanged.");
  const parts = form.exec(raw);
  if (!parts)
    throw new Error(
      "This Strict workbook date/time is not supported. Use a complete ISO date or date/time without an offset. The original is unchanged.",
    );
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = parts
    .slice(1, 7)
    .map((digits) => Number(digits ?? 0));
  const fraction = (parts[7] ?? "").replace(/0+$/, "");
  if (year < 1000 || !exists(year, month, day) || hour > 23 || minute > 59 || second > 59)
    throw new Error("Invalid Strict workbook date/time. The original is unchanged.");
  if (fraction.length > 3)
    throw new Error(
      "Sub-millisecond Strict date precision is not supported for conversion. The original is unchanged.",
    );

  const dayNumber = date1904 ? daysSince(1904, 1, 1) : daysSince(1899, 12, 31);
  if (dayNumber < (date1904 ? 0 : 1))
    throw new Error(
      "This Strict date precedes the workbook date epoch and cannot be converted faithfully. The original is unchanged.",
    );
  const seconds = hour * 3600 + minute * 60 + second + Number(`0.${fraction}`);
  return { serial: dayNumber + seconds / 86_400, hasTime: parts[4] !== undefined };

  function daysSince(epochYear: number, epochMonth: number, epochDay: number): number {
    const epoch = Date.UTC(epochYear, epochMonth - 1, epochDay);
    const days = (Date.UTC(year, month - 1, day) - epoch) / 86_400_000;
    // The 1900 system counts a 29 February 1900 that never was.
    return !date1904 && days >= 60 ? days + 1 : days;
  }
}

function exists(year: number, month: number, day: number): boolean {
  const date = new Date(Date.UTC(year, month - 1, day));
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
}
