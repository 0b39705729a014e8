// The text of a value in a file. What came from a text file reads there as it did, and new values
// are written like the others of their column. All else is written as every program reads it: a
// day's number would tell nobody anything.

import { parseCellRef } from "../../../formula/cell-address";
import type { FormulaValue } from "../../../formula/types";
import { isSameNumber } from "../../../formula/values/same-number";
import { valueText } from "../../../workbook/analysis/value-text";
import { clearMoment } from "../../../workbook/formats/clear-moment";
import { numberIn } from "../../../workbook/formats/format-cell-value";
import { isDateNumberFormat, numberFormatCode } from "../../../workbook/formats/number-format";
import { ResultFormats } from "../../../workbook/look/result-formats";
import type {
  CellFormat,
  CellValue,
  WorkbookModel,
  WorksheetModel,
  WrittenNumber,
} from "../../../workbook/model/workbook-model";
import { numberLike, readLike, signsOf, truthLike } from "../written/written-signs";
import { isDelimiter, type Delimiter } from "./parse-delimited";

export class FieldTexts {
  readonly #model: WorkbookModel;
  readonly #sheet: WorksheetModel;
  readonly #results: ResultFormats;
  /** The first format that a text file brought to each column, for dates and for all else. */
  readonly #formats = new Map<string, CellFormat>();
  /** The same days and amounts return. */
  readonly #known = new Map<string, string | undefined>();
  /** How the first number is written. */
  #usual: WrittenNumber | undefined;

  constructor(model: WorkbookModel, sheet: WorksheetModel) {
    this.#model = model;
    this.#sheet = sheet;
    this.#results = new ResultFormats(model);
    for (const address in sheet.cells) {
      const { format } = sheet.cells[address]!;
      if (!format?.written) continue;
      const key = keyOf(address, format);
      if (!this.#formats.has(key)) this.#formats.set(key, format);
      if (!isDateNumberFormat(format)) this.#usual ??= signsOf(format);
    }
  }

  /** For a CSV file. Older workbooks tell it by their numbers: beside 1,5 stood semicolons. */
  get delimiter(): Delimiter {
    const { delimiter } = this.#sheet;
    if (isDelimiter(delimiter)) return delimiter;
    return this.#usual?.decimalSign === "," && !this.#usual.isQuoted ? ";" : ",";
  }

  text(address: string, value: FormulaValue): string {
    const { formula, type } = this.#sheet.cells[address] ?? {};
    if (typeof value === "string" && (formula || type !== "number")) return value;
    const format = this.#results.formatOf(this.#sheet, address, value);
    const like = format?.written ? format : this.#formatAt(address, format);
    if (typeof value === "boolean") return truthLike(like?.written, value);
    const number = numberIn(value as CellValue, type);
    if (number === undefined) return valueText(value);
    const isDate = isDateNumberFormat(format);
    if (like) {
      const ownFormat = { ...format, written: like.written! };
      const shown = this.#numberLike(isDate ? like : ownFormat, value as number | string);
      if (shown !== undefined) return shown;
    }
    const moment = isDate && clearMoment(number, numberFormatCode(format), this.#model.date1904);
    if (moment) return moment;
    return this.#usual ? numberLike(this.#usual, value as number | string) : valueText(value);
  }

  #formatAt(address: string, format: CellFormat | undefined): CellFormat | undefined {
    return this.#formats.size > 0 ? this.#formats.get(keyOf(address, format)) : undefined;
  }

  /** Nothing where this format doesn't say all of the number. */
  #numberLike(format: CellFormat, value: number | string): string | undefined {
    const signs = signsOf(format);
    if (!signs) return undefined;
    const code = numberFormatCode(format);
    const key = `${value} ${signs.decimalSign}${signs.groupSign}${signs.hasLakhs} ${code}`;
    if (!this.#known.has(key)) {
      const text = numberLike(signs, value, code, this.#model.date1904);
      const read = readLike(signs, text, code, this.#model.date1904);
      const isWhole = read !== undefined && isSameNumber(read, Number(value));
      this.#known.set(key, isWhole ? text : undefined);
    }
    return this.#known.get(key);
  }
}

function keyOf(address: string, format: CellFormat | undefined): string {
  return `${parseCellRef(address)!.col} ${isDateNumberFormat(format)}`;
}
