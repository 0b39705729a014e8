// What people write in their country is read, and what a cell shows there can be typed again.

import { expect, test } from "vitest";
import { dateSerial } from "../../../functions/dates/date-serials";
import { formatCellValue } from "../../formats/format-cell-value";
import { spellingIn } from "../../formats/local-spelling";
import { formatFromCode } from "../../formats/number-format";
import { typedValue } from "./typed-value";

/** With their currencies. */
const countries = (
  "en-US USD, en-GB GBP, en-DK DKK, en-SE SEK, en-ZA ZAR, en-IN INR, de-DE EUR, de-AT EUR, de-CH CHF, fr-FR EUR, fr-CA CAD, it-IT EUR, es-ES EUR, " +
  "pt-BR BRL, nl-NL EUR, pl-PL PLN, cs-CZ CZK, sv-SE SEK, da-DK DKK, hr-HR EUR, sr-RS RSD, lv-LV EUR, lt-LT EUR, " +
  "bg-BG BGN, hu-HU HUF, ru-RU RUB, uk-UA UAH, tr-TR TRY, he-IL ILS, ja-JP JPY, zh-CN CNY, ko-KR KRW, hi-IN INR, " +
  "ar-EG EGP, fa-IR IRR"
)
  .split(", ")
  .map((country) => country.split(" ") as [string, string]);

const day = 46096; // Sunday, 15 March 2026
const time = Date.UTC(2026, 2, 15);

/** As the platform writes them, some with digits or signs of their own. */
function samples(language: string, currency: string): [string, number][] {
  const amount = (number: number, options?: Intl.NumberFormatOptions): [string, number] => [
    new Intl.NumberFormat(language, options).format(number),
    number,
  ];
  const date = (options?: Intl.DateTimeFormatOptions): [string, number] => [
    new Intl.DateTimeFormat(`${language}-u-ca-gregory`, { ...options, timeZone: "UTC" }).format(
      time,
    ),
    day,
  ];
  return [
    ...[amount(1234.5), amount(1_234_567.25), amount(-0.5)],
    ...[amount(0.155, { style: "percent", minimumFractionDigits: 1 })],
    ...[currency, "EUR"].map((currency) =>
      amount(-1250.5, { style: "currency", currency, minimumFractionDigits: 2 }),
    ),
    ...(["full", "long", "medium", "short"] as const).map((dateStyle) => date({ dateStyle })),
    ...[date(), date({ day: "2-digit", month: "2-digit", year: "numeric" })],
  ];
}

test.each(countries)("people in %s type what they write", (language, currency) => {
  const spelling = spellingIn(language);
  const read = samples(language, currency).map(([text]) => [
    text,
    Number(typedValue(text, { spelling })?.value),
  ]);
  expect(read).toEqual(samples(language, currency));
});

test.each([
  ["tr-TR", "1.250,50 TL"],
  ["ru-RU", "1 250,50 руб."],
  ["uk-UA", "1250,50 грн"],
  ["vi-VN", "1.250,50đ"],
  ["ko-KR", "1,250.50원"],
  ["sr-RS", "1.250,50 din."],
  ["fr-SN", "1 250,50 F CFA"],
  ["fr-MA", "1.250,50 DH"],
  ["en-KE", "KSh 1,250.50"],
  ["fr-CA", "1 250,50 $ US"],
  ["fr-FR", "1 250,50 $CA"],
])("in %s, %s is an amount, and shows as it was typed", (language, text) => {
  const spelling = spellingIn(language);
  const { value, code } = typedValue(text, { spelling })!;
  expect(value).toBe(1250.5);
  const shown = formatCellValue(value, formatFromCode(code!), { spelling });
  expect(shown.replace(/\s/g, " ")).toBe(text);
});

test.each([
  ["en-KE", "1,250/=", 1250],
  ["ja-JP", "▲80,000円", -80_000],
  ["en-US", "▲ 5%", undefined], // a rise
  ["fr-CA", "$CA12", undefined], // a cell
])("in %s, %s is %s", (language, text, value) => {
  expect(typedValue(text, { spelling: spellingIn(language) })?.value).toBe(value);
});

test.each([
  ...["en-GB", "en-ZA", "en-SE", "fr-CA", "sv-SE", "pt-BR", "de-CH", "pl-PL"].map((at) => [
    at,
    5,
    1,
  ]),
  ...["en-US", "en-CA", "ja-JP", "hu-HU"].map((at) => [at, 1, 5]),
])("5/1/2027 in %s is day %d of month %d", (language, day, month) => {
  const typed = typedValue("5/1/2027", { spelling: spellingIn(language as string) });
  expect(typed?.value).toBe(dateSerial(2027, month as number, day as number));
});

const codes = [
  ...["0", "0.00", "#,##0.00", "0.0%", '#,##0.00 "€"', '"$"#,##0.00_);\\("$"#,##0.00\\)'],
  ...["d mmm yyyy", "d-mmm-yy", "mmm-yy", "d. mmmm", "dddd, mmmm dd, yyyy", "yyyy-mm-dd", "h:mm"],
];

/** It stays a text, or is the same value: never another one. */
test.each(countries)("what cells in %s show means the same when typed", (language) => {
  const spelling = spellingIn(language);
  const { dateCode, shortDateCode } = spelling;
  const shown = [...codes, dateCode, shortDateCode].flatMap((code) => {
    const format = formatFromCode(code);
    const show = (value: number) => formatCellValue(value, format, { spelling }).trim();
    return [1250.5, -1250.5, day, day + 61, day - 70].map((value) => {
      const text = show(value);
      const typed = typedValue(text, { spelling });
      return [text, typed ? show(Number(typed.value)) : text];
    });
  });
  expect(shown.map(([, again]) => again)).toEqual(shown.map(([text]) => text));
  for (const code of [dateCode, shortDateCode]) {
    const text = formatCellValue(day, formatFromCode(code), { spelling });
    expect([text, typedValue(text, { spelling })?.value]).toEqual([text, day]);
  }
});

test.each(countries)("codes, chapters and months stay texts in %s", (language) => {
  const spelling = spellingIn(language);
  const hasPoint = spelling.decimalSign === ".";
  const texts = [
    ...["007", "3/15", "3-4", "1-2-3", "MARCH1", "1E5", "1.2.3", "+49", "May-26", "03/2026"],
    ...["15th", "5 d", "2026/27", "30.2.2026", "3月", "Monday, March 15, 2026"],
    ...(language === "en-US" ? [] : ["Mar 26"]), // there it is a day
    ...(hasPoint ? [] : ["1.10", "10.2025", "8.30", "15.3"]),
  ];
  expect(texts.filter((text) => typedValue(text, { spelling }))).toEqual([]);
});
