// Amounts with thousands separators, a currency or a percent sign.

import { americanSpelling, type Spelling } from "../../workbook/formats/local-spelling";
import type { WrittenNumber } from "./written-values";

/** Few of the currencies without a sign: "TOP 10" and "ALL 50" would be money, too. */
const currency = /[A-Z]{0,2}\p{Sc}|kr\.?|Kč|zł|Ft|lei|EUR|USD|GBP|CHF|SEK|NOK|DKK/u.source;
const minus = "-−–"; // web pages and banks have several
const amount = new RegExp(
  `^([${minus}+]?)(${currency}|)(\\s?)([${minus}+]?)([\\d.,\\s'’]*\\d)([${minus}]?)(\\s?)(${currency}|%|)$`,
  "u",
);
const mostDigits = 15; // longer ones are codes, and no number holds them

/** In accounts, (12.50) is below zero. A mere (5) may count something, and (555) is dialled. */
export function writtenAmount(text: string, spelling?: Spelling): WrittenNumber | undefined {
  const [, inner] = /^\((.+)\)$/.exec(text) ?? [];
  if (!inner) return signedAmount(text, spelling);
  const { number, code } = signedAmount(inner, spelling) ?? { number: 0, code: "0" };
  return number > 0 && code !== "0" ? { number: -number, code: `${code};(${code})` } : undefined;
}

function signedAmount(text: string, spelling?: Spelling): WrittenNumber | undefined {
  const [, outer = "", before = "", space, inner = "", written = "", end = "", blank, after = ""] =
    amount.exec(text) ?? [];
  const sign = outer + inner + end;
  if (written.replace(/\D/g, "").length > mostDigits || (before && after) || sign.length > 1)
    return undefined;
  const hasUnit = before + after !== "";
  const digits = readDigits(written, hasUnit, spelling);
  if (!digits) return undefined;
  const { number, group, fraction } = digits;
  // +49 171 123 is dialled, and 12- goes on.
  if ((sign === "+" || end) && !hasUnit && !fraction && !group.trim()) return undefined;
  // Totals of short amounts of money are shown so, too, and want groups.
  const isGrouped = group !== "" || (hasUnit && after !== "%" && number < 1000);
  const places = (isGrouped ? "#,##0" : "0") + (fraction && `.${"0".repeat(fraction.length)}`);
  const size = after === "%" ? number / 100 : number;
  return {
    number: (sign && sign !== "+" ? -size : size) + 0, // no negative zero
    code: `${unitCode(before)}${space}${places}${blank}${unitCode(after)}`,
  };
}

function unitCode(sign: string): string {
  return sign === "" || sign === "%" ? sign : `"${sign}"`;
}

type Digits = { number: number; group: string; fraction: string };

/** In the user's own spelling, or in another one that leaves no doubt. */
function readDigits(digits: string, hasUnit: boolean, spelling?: Spelling): Digits | undefined {
  const { decimalSign, groupSign } = spelling ?? americanSpelling;
  const own = digitsWith(decimalSign, digits);
  if (own && (own.group === "" || plainSign(own.group) === plainSign(groupSign))) return own;
  const other = digitsWith(decimalSign === "." ? "," : ".", digits);
  const read = own ?? other;
  if (!read || (own && other && own.number !== other.number)) return undefined;
  return !spelling || hasUnit || (read.group && read.fraction) ? read : undefined;
}

const shapes = {
  ".": /^(0|[1-9]\d*|[1-9]\d{0,2}(?:([,\s'’])\d{3})(?:\2\d{3})*|)(?:\.(\d+))?$/,
  ",": /^(0|[1-9]\d*|[1-9]\d{0,2}(?:([.\s'’])\d{3})(?:\2\d{3})*|)(?:,(\d+))?$/,
};

function digitsWith(decimalSign: "." | ",", digits: string): Digits | undefined {
  const [, whole, group = "", fraction = ""] = shapes[decimalSign].exec(digits) ?? [];
  if (whole === undefined || whole + fraction === "") return undefined;
  return { number: Number(`${whole.replace(/\D/g, "")}.${fraction}`), group, fraction };
}

/** There are several blanks, and several apostrophes. */
function plainSign(sign: string): string {
  return sign.replace(/\s/, " ").replace("’", "'");
}
