// Takes an amount apart as it stands. Whoever asks says which sign begins the decimals, and judges
// whether the rest is written as it should be.

import { currencySigns } from "./currency-signs";

export type AmountParts = {
  sign: string; // web pages and banks have several for minus
  signPlace: SignPlace;
  before: string; // a currency, with the blank behind it, or %15 as in Turkey
  after: string; // a currency or a percent sign, with the blank before it
  whole: string;
  groupSign: string; // between thousands
  hasLakhs: boolean; // 1,23,456 as in India
  decimalSign: DecimalSign;
  fraction: string;
};

export type DecimalSign = "." | ",";

/** Before all, behind the currency as in € -12,50, or behind the digits. */
export type SignPlace = "first" | "inside" | "last";

export function amountParts(
  text: string,
  decimalSign: DecimalSign,
  language?: string, // whose own currency is known, too
): AmountParts | undefined {
  const found = patternFor(decimalSign, language).exec(text)?.groups;
  if (!found) return undefined;
  const { first = "", before = "", second = "", whole = "", last = "", after = "" } = found;
  const { group, lakhs, noCents, fraction = noCents ? "00" : "" } = found;
  const sign = first + second + last;
  if (sign.length > 1 || whole + fraction === "" || (before && after.endsWith("%")))
    return undefined;
  return {
    ...{
      sign,
      signPlace: last ? "last" : second ? "inside" : "first",
      before,
      after,
      whole: whole.replace(/\D/g, ""),
    },
    ...{ groupSign: lakhs ?? group ?? "", hasLakhs: lakhs !== undefined },
    ...{ decimalSign, fraction },
  };
}

export function amountOf({ sign, whole, fraction, before, after }: AmountParts): number {
  const isPercent = (before + after).includes("%");
  const size = Number(`${whole}.${fraction}${isPercent ? "e-2" : ""}`); // 2.6 / 100 isn't quite 0.026
  return (sign && sign !== "+" ? -size : size) + 0; // no negative zero
}

const patterns = new Map<string, RegExp>();

function patternFor(decimalSign: DecimalSign, language = ""): RegExp {
  const key = decimalSign + language;
  let pattern = patterns.get(key);
  if (!pattern) {
    // Where nobody knows who wrote it, %15 is a share, too.
    const percent = new Intl.NumberFormat(language || "tr", { style: "percent" }).format(1);
    const signs = language.startsWith("ja") ? "-−–+▲△" : "-−–+"; // elsewhere, ▲ 5% is a rise
    pattern = amountPattern(decimalSign, signs, currencySigns(language), percent.startsWith("%"));
    patterns.set(key, pattern);
  }
  return pattern;
}

function amountPattern(
  decimalSign: DecimalSign,
  signs: string,
  currencies: string,
  isPercentFirst: boolean,
): RegExp {
  const sign = `[${signs}]?`;
  const group = String.raw`[${decimalSign === "." ? "," : "."}\s'’]`;
  const whole = [
    String.raw`[1-9]\d{0,2}(?<group>${group})\d{3}(?:\k<group>\d{3})*`,
    String.raw`[1-9]\d?(?<lakhs>(?![${decimalSign}]),)(?:\d\d,)+\d{3}`,
    String.raw`0|[1-9]\d*|`,
  ].join("|");
  const price = String.raw`[${decimalSign}:/](?<noCents>[-–—]{1,2}|=)`; // 12,- and 500/- and 500/=
  const fraction = String.raw`[${decimalSign}](?<fraction>\d+)|${price}`;
  return new RegExp(
    String.raw`^(?<first>${sign})\s?(?<before>(?:${currencies}${isPercentFirst ? "|%" : ""})\s?|)(?<second>${sign})` +
      String.raw`(?<whole>${whole})(?:${fraction})?(?<last>${sign})` +
      String.raw`(?<after>\s?(?:${currencies}|%)|)$`,
    "u",
  );
}
