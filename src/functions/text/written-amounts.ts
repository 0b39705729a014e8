// Amounts with thousands separators, a currency or a percent sign.

import { americanSpelling, type Spelling } from "../../workbook/formats/local-spelling";
import { amountOf, type AmountParts, amountParts } from "./amount-parts";
import type { WrittenNumber } from "./written-values";

const mostDigits = 15; // longer ones are codes, and no number holds them

/** In accounts, (12.50) is below zero. A mere (5) may count something, and (555) is dialled. */
export function writtenAmount(text: string, spelling?: Spelling): WrittenNumber | undefined {
  const [, before, inner] = /^(\p{Sc}?)\s*\((.+)\)$/u.exec(text) ?? [];
  if (!inner) return signedAmount(text, spelling);
  const { number, code } = signedAmount(before + inner, spelling) ?? { number: 0, code: "0" };
  return number > 0 && code !== "0" ? { number: -number, code: `${code};(${code})` } : undefined;
}

function signedAmount(text: string, spelling?: Spelling): WrittenNumber | undefined {
  const parts = clearParts(text, spelling);
  if (!parts) return undefined;
  const { sign, signPlace, before, after, whole, groupSign, fraction } = parts;
  const hasUnit = before + after !== "";
  if (whole.length + fraction.length > mostDigits) return undefined;
  // +49 171 123 is dialled, and 12- goes on.
  const isOpen = sign === "+" || signPlace === "last";
  if (isOpen && !hasUnit && !fraction && !groupSign.trim()) return undefined;
  const isPercent = (before + after).includes("%");
  // Totals of short amounts of money are shown so, too, and want groups.
  const isGrouped = groupSign !== "" || (hasUnit && !isPercent && whole.length < 4);
  const places = (isGrouped ? "#,##0" : "0") + (fraction && `.${"0".repeat(fraction.length)}`);
  return {
    number: amountOf(parts),
    code: unitCode(before) + places + unitCode(after),
    ...(sign &&
      (sign !== "-" || signPlace !== "first") && { sign: { text: sign, place: signPlace } }),
  };
}

/** LibreOffice takes a bare blank for thousands where French is written: 25,50 $ came back as 0,03 $. */
function unitCode(unit: string): string {
  return unit.replace(/[^%]+/, '"$&"');
}

/** In the user's own spelling, or in another one that leaves no doubt. */
function clearParts(text: string, spelling?: Spelling): AmountParts | undefined {
  const parts = possibleParts(text, spelling);
  if (!parts || !spelling) return parts;
  const { before, after, groupSign, fraction } = parts;
  return isOwn(parts, spelling) || before || after || (groupSign && fraction) ? parts : undefined;
}

/** Nothing where 1.250 is one number in the user's own spelling, and another one elsewhere. */
export function possibleParts(text: string, spelling?: Spelling): AmountParts | undefined {
  const { decimalSign } = spelling ?? americanSpelling;
  const own = amountParts(text, decimalSign, spelling?.language);
  if (own && isOwn(own, spelling ?? americanSpelling)) return own;
  const other = amountParts(text, decimalSign === "." ? "," : ".", spelling?.language);
  return own && other && amountOf(own) !== amountOf(other) ? undefined : (own ?? other);
}

function isOwn(parts: AmountParts, spelling: Spelling): boolean {
  const isOwnGroup = plainSign(parts.groupSign) === plainSign(spelling.groupSign);
  return (
    parts.decimalSign === spelling.decimalSign &&
    (parts.groupSign === "" || (isOwnGroup && (!parts.hasLakhs || spelling.hasLakhs === true)))
  );
}

/** There are several blanks, and several apostrophes. */
function plainSign(sign: string): string {
  return sign.replace(/\s/, " ").replace("’", "'");
}
