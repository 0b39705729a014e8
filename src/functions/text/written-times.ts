// Times of day and spans of time, such as 9 AM, 37:30 and 1:02.35.

import type { Spelling } from "../../workbook/formats/local-spelling";
import type { WrittenNumber } from "./written-values";

/** A day and a time. Programs write 2024-12-31T18:00. */
export const moment = /^(.*[^\s,])(,? |T)(\d{1,2}:\d\d.*)$/;

const time =
  /^([-−–+]?)(\d{1,2}|[1-9]\d{2,6})(?::([0-5]\d)(?::([0-5]\d))?)?(?:( ?)([AP])(?:M|\. ?M\.))?$/i;

const measuredTime = /^(-?)(?:(\d{1,4}):(?=[0-5]\d:))?(\d{1,3}):([0-5]\d)([.,])(\d{1,3})$/;

/** Of a map: 1:25,000 or 1:12.500. */
const scale = /^1:[1-5]\d[.,][05]00$/;

/** By a stopwatch, whose last numbers are always seconds. Many have a point, whatever people write. */
export function writtenMeasuredTime(text: string, spelling?: Spelling): WrittenNumber | undefined {
  const [, sign, hours, minutes, seconds, decimalSign, fraction] = measuredTime.exec(text) ?? [];
  if (!fraction) return undefined;
  // Where people write 1.5, 3:16,18 are two verses.
  const isForeign = spelling && decimalSign !== spelling.decimalSign;
  if (isForeign && (decimalSign === "," || scale.test(text))) return undefined;
  const size = Number(hours ?? 0) * 3600 + Number(minutes) * 60 + Number(`${seconds}.${fraction}`);
  const places = (/^-?0\d/.test(text) ? "00" : "0").replaceAll("0", hours ? "h" : "m");
  const rest = `${hours ? ":mm" : ""}:ss.${"0".repeat(fraction.length)}`;
  return { number: (sign ? 0 - size : size) / 86_400, code: `[${places}]${rest}` };
}

export function writtenTime(text: string): WrittenNumber | undefined {
  const [, sign, hours, minutes, seconds, blank, half] = time.exec(text) ?? [];
  if (!hours || !(minutes || half)) return undefined;
  if (half && (sign || Number(hours) < 1 || Number(hours) > 12)) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  const places = /^0\d/.test(hours) ? "hh" : "h";
  const rest = (minutes ? ":mm" : "") + (seconds ? ":ss" : "");
  const size = (hour * 3600 + Number(minutes ?? 0) * 60 + Number(seconds ?? 0)) / 86_400;
  return {
    number: sign && sign !== "+" ? 0 - size : size,
    // In this format a total of working hours goes on behind 24:00.
    code: half ? `${places}${rest}${blank}AM/PM` : `[${places}]${rest}`,
    ...(sign && sign !== "-" && { sign: { text: sign, place: "first" } }),
  };
}
