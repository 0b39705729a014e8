// What the fields of a column tell about how numbers and dates are written in it: 25/9/2026 begins
// with the day, and 12,5 has a decimal comma. 12/1/2026 and 1,250 may be either.

export type DecimalSign = "." | ",";

export class ColumnHints {
  readonly #decimalSigns = new Set<DecimalSign>();
  readonly #groupSigns = new Set<string>();
  readonly #dayFirst = new Set<boolean>();

  /** What the columns of a file tell together. */
  static ofAll(columns: readonly ColumnHints[]): ColumnHints {
    const all = new ColumnHints();
    columns.forEach((column) => {
      column.#decimalSigns.forEach((sign) => all.#decimalSigns.add(sign));
      column.#groupSigns.forEach((sign) => all.#groupSigns.add(sign));
      column.#dayFirst.forEach((isFirst) => all.#dayFirst.add(isFirst));
    });
    return all;
  }

  add(field: string): void {
    if (!/^\D{0,3}\d+\D\d/.test(field)) return;
    const [, first, , second] = dayAndMonth.exec(field) ?? [];
    if (Number(first) > 12) this.#dayFirst.add(true);
    if (Number(second) > 12) this.#dayFirst.add(false);
    const [, digits] = amount.exec(field) ?? [];
    const sign = digits && decimalSignIn(digits);
    if (sign) this.#decimalSigns.add(sign);
    const group = sign && /\d([^\d.,])\d{3}/.exec(digits)?.[1];
    if (group) this.#groupSigns.add(group);
  }

  /** Nothing where the fields are silent, or differ. */
  get decimalSign(): DecimalSign | undefined {
    return onlyOne(this.#decimalSigns);
  }

  get isDayFirst(): boolean | undefined {
    return onlyOne(this.#dayFirst);
  }

  /** A blank or an apostrophe. Points and commas follow from the decimal sign. */
  get groupSign(): string | undefined {
    return onlyOne(this.#groupSigns);
  }
}

function onlyOne<Value>(found: ReadonlySet<Value>): Value | undefined {
  return found.size === 1 ? [...found][0] : undefined;
}

const dayAndMonth = /^(\d{1,2})([-/])(\d{1,2})\2\d{2,4}(?!\d)/;

/** Digits, with a currency or a percent sign at most. */
const amount =
  /^[-+−–]?\p{Sc}?\s?-?((?:\d{1,3}(?:[\s'’.,]\d{3})+|\d+)(?:[.,]\d+)?)\s?[\p{Sc}%]?-?$/u;

/** The last sign, unless it may set thousands apart. */
function decimalSignIn(digits: string): DecimalSign | undefined {
  const [, whole = "", last, fraction = ""] = /^(.*)([.,])(\d+)$/.exec(digits) ?? [];
  if (!last) return undefined;
  const sign = last as DecimalSign;
  const other = sign === "." ? "," : ".";
  if (whole.includes(sign)) return other; // 1.250.000
  const isGroup = fraction.length === 3 && /^[1-9]\d{0,2}$/.test(whole);
  return isGroup ? undefined : sign;
}
