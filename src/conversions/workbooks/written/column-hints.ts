// What the fields of a column tell about how numbers and dates are written in it: 25/9/2026 begins
// with the day, and 12,5 has a decimal comma. 12/1/2026 and 1,250 may be either.

import {
  type AmountParts,
  amountParts,
  type DecimalSign,
} from "../../../functions/text/amount-parts";
import { isWithoutCents } from "../../../functions/text/currency-signs";
import { dayParts, digitsOfDay, type DigitsOfDay } from "../../../functions/text/day-parts";
import { moment } from "../../../functions/text/written-times";
import { localSpelling } from "../../../workbook/formats/local-spelling";

export class ColumnHints {
  readonly #decimalSigns = new Set<DecimalSign>();
  readonly #surelyDecimal = new Set<DecimalSign>(); // behind another sign, as in 1.250,00
  readonly #groupSigns = new Set<string>();
  readonly #dayFirst = new Set<boolean>();
  readonly #amounts = new Set<string>(); // with a 1 for each digit but 0: others say the same

  /** What the columns of a file tell together. */
  static ofAll(columns: readonly ColumnHints[]): ColumnHints {
    const all = new ColumnHints();
    columns.forEach((column) => {
      column.#decimalSigns.forEach((sign) => all.#decimalSigns.add(sign));
      column.#surelyDecimal.forEach((sign) => all.#surelyDecimal.add(sign));
      column.#groupSigns.forEach((sign) => all.#groupSigns.add(sign));
      column.#dayFirst.forEach((isFirst) => all.#dayFirst.add(isFirst));
    });
    return all;
  }

  add(field: string): void {
    if (!/^\D{0,3}\d+\D\d/.test(field)) return;
    if (/[-/]/.test(field)) this.#addDay(field);
    const amount = field.replace(/[1-9]/g, "1");
    if (!this.#amounts.has(amount)) this.#addAmount(amount);
  }

  #addDay(field: string): void {
    const { numbers: [first, second] = [], sign = "" } = writtenDigits(field) ?? {};
    if (!/[-/]/.test(sign) || first!.length > 2) return;
    if (Number(first) > 12) this.#dayFirst.add(true);
    if (Number(second) > 12) this.#dayFirst.add(false);
  }

  #addAmount(amount: string): void {
    this.#amounts.add(amount);
    const [, sign] = /([.,])\d+e[-+]?\d+$/i.exec(amount) ?? []; // as programs write 1.5e-07
    if (sign) this.#decimalSigns.add(sign as DecimalSign);
    const possible = ([".", ","] as const).flatMap(
      (sign) => amountParts(amount, sign, localSpelling.language) ?? [],
    );
    // 1,250 may be either, but for money without cents.
    const only = possible.length > 1 ? possible.find(isWholeMoney) : possible[0];
    if (!only) return;
    const { decimalSign, groupSign, hasLakhs, fraction } = only;
    this.#decimalSigns.add(decimalSign);
    if (hasLakhs || (groupSign && fraction)) this.#surelyDecimal.add(decimalSign);
    if (/[^.,]/.test(groupSign)) this.#groupSigns.add(groupSign);
  }

  /** Nothing where the fields are silent, or differ. */
  get decimalSign(): DecimalSign | undefined {
    return onlyOne(this.#decimalSigns);
  }

  get sureDecimalSign(): DecimalSign | undefined {
    return onlyOne(this.#surelyDecimal);
  }

  get hasDecimalCommas(): boolean {
    return this.#decimalSigns.has(",");
  }

  get hasBothDecimalSigns(): boolean {
    return this.#decimalSigns.size > 1;
  }

  get isDayFirst(): boolean | undefined {
    return onlyOne(this.#dayFirst);
  }

  /** Such as 59.99, as a stopwatch writes less than a minute. */
  get hasSeconds(): boolean {
    return [...this.#amounts].some((amount) => /^\d\d?[.,]\d{1,3}$/.test(amount));
  }

  /** A blank or an apostrophe. Points and commas follow from the decimal sign. */
  get groupSign(): string | undefined {
    return onlyOne(this.#groupSigns);
  }
}

function isWholeMoney({ before, after, fraction }: AmountParts): boolean {
  const sign = (before + after).trim();
  return fraction === "" && sign !== "" && isWithoutCents(sign, localSpelling.language);
}

function onlyOne<Value>(found: ReadonlySet<Value>): Value | undefined {
  return found.size === 1 ? [...found][0] : undefined;
}

/** Those of its date, whatever time follows. */
export function writtenDigits(field: string): DigitsOfDay | undefined {
  const parts = dayParts(moment.exec(field)?.[1] ?? field);
  return parts && digitsOfDay(parts);
}
