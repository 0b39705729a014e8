// Amounts with thousands separators, a currency or a percent sign.

import type { Spelling } from "../../workbook/formats/local-spelling";
import type { WrittenNumber } from "./written-values";

const amount = /^(-?)(\p{Sc}?)(\s?)(-?)([\d.,\s'’]*\d)(\s?)(\p{Sc}|%)?$/u;
const mostDigits = 15; // longer ones are codes, and no number holds them

export function writtenAmount(text: string, spelling?: Spelling): WrittenNumber | undefined {
  const [, minus, before, space, innerMinus, written, blank, after] = amount.exec(text) ?? [];
  if (!written || written.replace(/\D/g, "").length > mostDigits) return undefined;
  const digits = readDigits(written, Boolean(before || after), spelling);
  if (!digits) return undefined;
  const size = digits.number / (after === "%" ? 100 : 1);
  return {
    number: (minus || innerMinus ? -size : size) + 0, // no negative zero
    code: `${unitCode(before)}${space}${digits.code}${blank}${unitCode(after)}`,
  };
}

function unitCode(sign = ""): string {
  return sign === "" || sign === "%" ? sign : `"${sign}"`;
}

/** The whole number, with or without groups, and the digits behind the decimal sign. */
const shapes = {
  ".": /^(0|[1-9]\d*|[1-9]\d{0,2}(?:([,\s'’])\d{3})(?:\2\d{3})*|)(?:\.(\d+))?$/,
  ",": /^(0|[1-9]\d*|[1-9]\d{0,2}(?:([.\s'’])\d{3})(?:\2\d{3})*|)(?:,(\d+))?$/,
};

/** In the user's own spelling, or in another one that leaves no doubt. */
function readDigits(
  digits: string,
  hasUnit: boolean,
  spelling?: Spelling,
): WrittenNumber | undefined {
  const own = spelling?.decimalSign ?? ".";
  for (const decimalSign of [own, own === "." ? "," : "."] as const) {
    const [, whole, group, fraction = ""] = shapes[decimalSign].exec(digits) ?? [];
    if (whole === undefined) continue;
    const isUsual = decimalSign === own && (!group || /[.,]/.test(group) || isOwn(group, spelling));
    if (!isUsual && !hasUnit && !(group && fraction) && spelling) continue;
    return {
      number: Number(`${whole.replace(/\D/g, "")}.${fraction}`),
      // Totals of short amounts get the format too, and want groups.
      code:
        (group || (hasUnit && whole.length < 4) ? "#,##0" : "0") +
        (fraction && `.${"0".repeat(fraction.length)}`),
    };
  }
  return undefined;
}

/** There are several blanks. */
function isOwn(group: string, spelling?: Spelling): boolean {
  const sign = spelling?.groupSign ?? "";
  return group === sign || (/\s/.test(group) && /\s/.test(sign));
}
