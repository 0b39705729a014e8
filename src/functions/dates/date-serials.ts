// Worksheet dates are numbers: whole days since the start of 1900, the time of day as
// the fraction. The count knows a 29 February 1900 that never was, number 60. Workbooks
// with the 1904 system count 1,462 less.

import { failWith } from "../../formula/values/worksheet-errors";

const millisecondsPerDay = 86_400_000;
const dayZero = Date.UTC(1899, 11, 31);
const fictitiousDay = 60;
const daysAfterLast = 2_958_466; // 31 December 9999 is one less
export const shift1904 = 1_462;

export type DateParts = {
  year: number;
  month: number; // from 1 to 12
  day: number; // 0 for number 0, the day before 1 January 1900
};

/** The number of a date. Months and days beyond their ends roll over; fails with "#NUM!" outside 1900 to 9999. */
export function dateSerial(year: number, month: number, day: number, date1904 = false): number {
  const [wholeYear, wholeMonth, wholeDay] = [year, month, day].map(Math.trunc) as [
    number,
    number,
    number,
  ];
  if (!(wholeYear >= 0 && wholeYear <= 9999)) failWith("#NUM!");
  const fullYear = wholeYear < 1900 ? wholeYear + 1900 : wholeYear;
  const shift = date1904 ? shift1904 : 0;
  if (fullYear === 1900 && wholeMonth === 2 && wholeDay === 29) return fictitiousDay - shift;

  const time = Date.UTC(fullYear, wholeMonth - 1, wholeDay);
  const resultYear = new Date(time).getUTCFullYear();
  if (!(resultYear >= 1900 && resultYear <= 9999)) failWith("#NUM!");
  const days = (time - dayZero) / millisecondsPerDay;
  return (days < fictitiousDay ? days : days + 1) - shift;
}

const isoDate = /^([0-9]{4})-([0-9]{2})-([0-9]{2})$/;

export function isIsoDate(value: unknown): value is string {
  return typeof value === "string" && isoDate.test(value);
}

/** The date of a number, or of a text such as "2024-05-06", whose parts roll over too. */
export function serialDateParts(value: number | string, date1904 = false): DateParts {
  const written = typeof value === "string" ? isoDate.exec(value) : undefined;
  if (written) {
    const [year, month, day] = written.slice(1).map(Number) as [number, number, number];
    return serialDateParts(dateSerial(year, month, day, date1904), date1904);
  }
  const number = Number(value) + (date1904 ? shift1904 : 0);
  if (!(number >= 0 && number < daysAfterLast)) failWith("#NUM!");
  const serial = Math.floor(number);
  if (serial === fictitiousDay) return { year: 1900, month: 2, day: 29 };
  if (serial === 0) return { year: 1900, month: 1, day: 0 };
  const days = serial > fictitiousDay ? serial - 1 : serial;
  const date = new Date(dayZero + days * millisecondsPerDay);
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
  };
}

/** A moment in local time, with its time of day as the fraction. */
export function momentSerial(moment: Date, date1904 = false): number {
  const minutes = moment.getHours() * 60 + moment.getMinutes();
  const timeOfDay = (minutes * 60 + moment.getSeconds()) * 1_000 + moment.getMilliseconds();
  const day = dateSerial(moment.getFullYear(), moment.getMonth() + 1, moment.getDate(), date1904);
  return day + timeOfDay / millisecondsPerDay;
}
