import { dateAndTime } from "../../date-and-time";

/** As people write it here. Nothing where the server's text is no time. */
export function timeText(time: unknown): string {
  const date = new Date(typeof time === "string" || typeof time === "number" ? time : NaN);
  return Number.isNaN(date.getTime()) ? "" : dateAndTime.format(date);
}
