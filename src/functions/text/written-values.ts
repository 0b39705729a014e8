// Numbers, amounts, dates and times, written as cells show them in a country. Everything else is text.

import { americanSpelling, type Spelling } from "../../workbook/formats/local-spelling";
import { isNumberText } from "../../workbook/model/number-text";
import { dateSerial } from "../dates/date-serials";
import { shortYear } from "../dates/short-year";

/** A plain number keeps its text. All others come with the number format that shows them so. */
type WrittenNumber = { value: string } | { value: number; code: string };

export function writtenNumber(
  written: string,
  date1904: boolean,
  spelling: Spelling = americanSpelling,
): WrittenNumber | undefined {
  const text = written.trim();
  return writtenAmount(text, spelling) ?? writtenMoment(text, date1904, spelling);
}

// --- Amounts ----------------------------------------------------------------------

/** But 45¢ are no 45 dollars. */
const amount = /^(?!.*¢)(-?)(\p{Sc}\s?|)(\d.*?)(\s?\p{Sc}|\s?%|)$/u;

function writtenAmount(text: string, spelling: Spelling): WrittenNumber | undefined {
  const [, sign = "", before = "", digits = "", after = ""] = amount.exec(text) ?? [];
  const plain = plainNumber(digits, spelling);
  const isPercent = after.endsWith("%");
  const value = Number(sign + plain + (isPercent ? "e-2" : "")) + 0; // 2.6 / 100 isn't quite 0.026
  if (!plain || !Number.isFinite(value) || (before && after)) return undefined;
  const places = /\.\d+/.exec(plain)?.[0].replace(/\d/g, "0") ?? "";
  if (isPercent) return { value, code: `0${places}%` };
  const isGrouped = digits.length > plain.length;
  return before || after || isGrouped
    ? { value, code: `${quoted(before)}#,##0${places}${quoted(after)}` }
    : { value: sign + plain };
}

const quoted = (unit: string) => unit && `"${unit}"`;

const thousands = /^[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?$/;
const lakhs = /^[1-9]\d?(?:,\d\d)*,\d{3}(?:\.\d+)?$/;

/** The number as programs write it. Nothing for digits that don't stand as they do in this country. */
export function plainNumber(digits: string, spelling: Spelling): string | undefined {
  const { decimalSign, groupSign, hasLakhs } = spelling;
  const american = digits.replace(/[.,\s'’]/g, (sign) => {
    if (sign === decimalSign) return ".";
    return typedSign(sign) === typedSign(groupSign) ? "," : "?";
  });
  const isGrouped = thousands.test(american) || (hasLakhs && lakhs.test(american));
  const plain = isGrouped ? american.replaceAll(",", "") : american;
  return isNumberText(plain) ? plain : undefined;
}

/** Keyboards have one blank and one apostrophe. */
const typedSign = (sign: string) => sign.replace(/\s/, " ").replace("’", "'");

// --- Dates and times --------------------------------------------------------------

type Moment = { value: number; code: string };

function writtenMoment(text: string, date1904: boolean, spelling: Spelling): Moment | undefined {
  const [, day = text, hours] = /^(.+)\s(\d\d?:[\d:]+(?:\s?[AP]M)?)$/i.exec(text) ?? [];
  if (hours === undefined) return writtenTime(text) ?? writtenDate(text, date1904, spelling);
  const date = writtenDate(day, date1904, spelling);
  const time = writtenTime(hours);
  if (!date || !time || time.value >= 1) return undefined;
  return {
    value: date.value + time.value,
    code: `${date.code} ${time.code.replace(/[[\]]/g, "")}`,
  };
}

function writtenTime(text: string): Moment | undefined {
  const [, hours, minutes, seconds, half] =
    /^(\d{1,4}):([0-5]\d)(?::([0-5]\d))?(?:\s?([AP])M)?$/i.exec(text) ?? [];
  if (!hours || (half && (Number(hours) < 1 || Number(hours) > 12))) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  const rest = seconds ? ":mm:ss" : ":mm";
  return {
    value: (hour * 3600 + Number(minutes) * 60 + Number(seconds ?? 0)) / 86_400,
    code: half ? `h${rest} AM/PM` : `[h]${rest}`, // a total of working hours goes on behind 24:00
  };
}

const yearFirst = /^(\d\d|\d{4})([-./])\s?(\d\d?)\2\s?(\d\d?)\.?$/;
const yearLast = /^(\d\d?)([-./])\s?(\d\d?)\2\s?(\d\d|\d{4})\.?$/;

/** In the order and with the sign of the country, or as 2026-12-31. */
function writtenDate(text: string, date1904: boolean, spelling: Spelling): Moment | undefined {
  const code = /^\d{4}-/.test(text) ? "yyyy-mm-dd" : spelling.dateCode;
  const isYearFirst = code.startsWith("y");
  const [, first, sign, second, third] = (isYearFirst ? yearFirst : yearLast).exec(text) ?? [];
  if (!sign || !code.includes(sign)) return undefined;
  const [written, other, last] = isYearFirst ? [first, second, third] : [third, first, second];
  const [month, day] = code.startsWith("d")
    ? [Number(last), Number(other)]
    : [Number(other), Number(last)];
  const year = shortYear(Number(written));
  const date = new Date(Date.UTC(year, month - 1, day));
  const isThere = date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
  if (!isThere || year < (date1904 ? 1904 : 1900)) return undefined;
  return { value: dateSerial(year, month, day, date1904), code };
}
