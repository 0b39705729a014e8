// Reads the fields of a text file as if somebody typed them. Nobody knows in which country that
// was: what has two meanings is decided by its column, or else by the rest of the file. What
// nothing decides stays text, and so do codes.

import type { DecimalSign } from "../../../functions/text/amount-parts";
import { hasClearYear } from "../../../functions/text/written-dates";
import { type TypedValue, typedValue } from "../../../workbook/edits/cells/typed-value";
import { localSpelling, type Spelling } from "../../../workbook/formats/local-spelling";
import { isNumberText } from "../../../workbook/model/number-text";
import { ColumnHints, writtenDigits } from "./column-hints";
import { withLocalNames } from "./written-signs";

/** A number comes with the format that shows it as it is written. */
export type Meaning = { value: number | boolean; code?: string };

export class FieldReader {
  readonly #columns: Spellings[];
  readonly #isForPeople: boolean;
  readonly #isByPrograms: boolean;
  readonly hasDecimalCommas: boolean; // in some of its columns

  /** `isForPeople` says that the signs are those of a country, if nothing else tells. */
  constructor(rows: readonly (readonly string[])[], { isForPeople = false } = {}) {
    this.#isForPeople = isForPeople;
    const columns: ColumnHints[] = [];
    for (const fields of rows)
      fields?.forEach((field, column) => (columns[column] ??= new ColumnHints()).add(field));
    const file = ColumnHints.ofAll(columns);
    this.#columns = columns.map((column) => possibleSpellings(column, file, isForPeople));
    this.hasDecimalCommas = file.hasDecimalCommas;
    // Where people write 1,5, a thousand is 1.000 in some files of programs, too.
    const hasUsualPoints = !isForPeople && localSpelling.decimalSign === ".";
    this.#isByPrograms = file.decimalSign ? file.decimalSign === "." : hasUsualPoints;
  }

  meaning(field: string, column: number): Meaning | undefined {
    if (field !== field.trim() || otherText.test(field)) return undefined;
    const read = this.#read(field, column);
    if (!read || typeof read.value === "boolean") return read as Meaning;
    const needsCode = /^-?[.,]|\D\d*0$/.test(field) && !/e/i.test(field);
    const code = read.code ?? (needsCode ? numberCode(field) : undefined);
    return { value: Number(read.value), ...(code && { code: withSign(code, read) }) };
  }

  /** Of the numbers in a column. */
  decimalSign(column: number): DecimalSign {
    return this.#columns[column]!.amounts[0]!.decimalSign;
  }

  #read(field: string, column: number): ReturnType<typeof typedValue> {
    const { amounts, dates, hasSeconds } = this.#columns[column]!;
    // As a part of a day, 1:02.35 would be less than the number 59.99.
    if (hasSeconds && /^\d+:\d\d[.,]/.test(field)) return undefined;
    const date = writtenDigits(field);
    const possible = (date && dates[hasClearYear(date) ? date.sign.trim() : "/"]) ?? amounts;
    const first = typedValue(field, { spelling: possible[0]! });
    if (possible.length === 1) return first;
    const other = typedValue(field, { spelling: possible[1]! });
    if (Number(first?.value) === Number(other?.value)) return first;
    if (!date && field.includes(":")) return typedValue(field); // 1:25,000 is no time to all
    // Programs write 1.25 with a point, and some have a third digit for each number. Only they write 1E5.
    const isByProgram = this.#isByPrograms || (!this.#isForPeople && /e/i.test(field));
    return isByProgram && isNumberText(field) ? { value: field } : undefined;
  }
}

/** Banks write +12,00, € -12,00 and the minus of books, and accounts 12,00-. */
function withSign(code: string, { sign }: TypedValue): string {
  if (!sign) return code;
  const text = `"${sign.text}"`;
  const signed = {
    first: text + code,
    inside: code.replace(/(?=[#0])/, text),
    last: code + text,
  }[sign.place];
  return sign.text === "+" ? `${signed};-${code}` : `${code};${signed}`;
}

function numberCode(field: string): string {
  const [, decimals = ""] = /[.,](\d+)$/.exec(field) ?? [];
  const whole = /^-?[.,]/.test(field) ? "#" : "0"; // statisticians write .05
  return decimals ? `${whole}.${"0".repeat(decimals.length)}` : "0";
}

/** Such as "Invoice 12", which would take long to compare with all dates: they end in a year. */
const otherText = /^\p{L}{4}(?=.*\d).*(?<!\D\d{4})$/su;

/** One where the column or the file tells, otherwise two. */
type Spellings = {
  amounts: Spelling[];
  dates: Record<string, Spelling[]>;
  hasSeconds: boolean;
};

function possibleSpellings(
  column: ColumnHints,
  file: ColumnHints,
  isForPeople: boolean,
): Spellings {
  // Beside 12,50, people mean a time with 8.30, or a chapter.
  const isMixed = isForPeople && file.hasBothDecimalSigns;
  const usualSign = isMixed && column.decimalSign ? (file.sureDecimalSign ?? ",") : undefined;
  const told = column.sureDecimalSign ?? usualSign ?? column.decimalSign ?? file.decimalSign;
  // Nobody begins with the month who writes 1,5.
  const usualOrder = file.decimalSign === "," ? true : undefined;
  const isDayFirst = column.isDayFirst ?? file.isDayFirst ?? usualOrder;
  const groupSign = column.groupSign ?? file.groupSign;
  const amounts = ([".", ","] as const)
    .filter((decimalSign) => !told || decimalSign === told)
    .map((decimalSign) => ({
      ...withLocalNames,
      decimalSign,
      groupSign: groupSign ?? (decimalSign === "." ? "," : "."),
    }));
  const datesWith = (dateSign: string) =>
    [false, true]
      .filter((order) => isDayFirst === undefined || order === isDayFirst)
      .map((order) => ({ ...withLocalNames, dateSign, isDayFirst: order }));
  return {
    amounts,
    dates: { "/": datesWith("/"), "-": datesWith("-"), ".": datesWith(".") },
    hasSeconds: column.hasSeconds,
  };
}
