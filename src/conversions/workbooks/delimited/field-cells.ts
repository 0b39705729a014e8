// The cell of a field: the value that it means, with a format that shows it as it is written.
// Written again, it reads as it did, or else the cell keeps the text.

import type { DecimalSign } from "../../../functions/text/amount-parts";
import { formatFromCode } from "../../../workbook/formats/number-format";
import { isNumberText } from "../../../workbook/model/number-text";
import type {
  CellFormat,
  WorksheetCell,
  WrittenNumber,
} from "../../../workbook/model/workbook-model";
import { withoutGuard } from "../text-formats/table-text";
import type { FieldReader } from "../written/field-reader";
import { numberLike, signsIn, truthLike } from "../written/written-signs";

export class FieldCells {
  readonly #reader: FieldReader;
  /** By column and field: days and names return. */
  readonly #cells: Map<string, WorksheetCell>[] = [];
  /** Cells that look alike share their format. */
  readonly #formats = new Map<string, CellFormat>();
  readonly #shapes = new Map<string, CellFormat | undefined>();

  constructor(reader: FieldReader) {
    this.#reader = reader;
  }

  cell(field: string, column: number): WorksheetCell {
    const cells = (this.#cells[column] ??= new Map());
    let cell = cells.get(field);
    if (!cell) cells.set(field, (cell = this.#readCell(field, column)));
    return cell;
  }

  #readCell(field: string, column: number): WorksheetCell {
    const { value, code = "General" } = this.#reader.meaning(field, column) ?? { value: field };
    if (typeof value === "boolean" && truthLike(field, value) === field)
      return { value, type: "boolean", format: this.#format(code, field) };
    if (typeof value === "number") {
      if (code === "General" && String(value) === field) return this.#plainNumber(value);
      const format = this.#numberFormat(field, value, code, column);
      if (format) return { value, type: "number", format };
      // No number format writes 1.5e-07 or -0.
      const plain = field.replace(this.#reader.decimalSign(column), ".");
      if (isNumberText(plain)) return this.#plainNumber(plain, field.includes(",") ? "," : ".");
    }
    return { value: withoutGuard(field), type: "text" };
  }

  /** Its point says nothing, unless others have commas. */
  #plainNumber(value: number | string, decimalSign: DecimalSign = "."): WorksheetCell {
    const isSpecial = this.#reader.hasDecimalCommas && String(value).includes(".");
    const format = isSpecial && this.#format("General", { decimalSign, groupSign: "" });
    return { value, type: "number", ...(format && { format }) };
  }

  /** Nothing if no format shows the number so. */
  #numberFormat(
    field: string,
    value: number,
    code: string,
    column: number,
  ): CellFormat | undefined {
    const usualSign = this.#reader.decimalSign(column);
    const find = () => {
      const signs = ([usualSign, ".", ","] as const)
        .map((decimalSign) => signsIn(field, decimalSign))
        .find((signs) => numberLike(signs, value, code) === field);
      return signs && this.#format(code, signs);
    };
    if (value === 0) return find(); // -0,00 has no format
    // Other digits make no difference.
    const shape = `${usualSign}${code} ${field.replace(/\d/g, "0")}`;
    if (!this.#shapes.has(shape)) this.#shapes.set(shape, find());
    return this.#shapes.get(shape);
  }

  #format(code: string, written: WrittenNumber | string): CellFormat {
    const key = JSON.stringify([written, code]);
    let format = this.#formats.get(key);
    if (!format) this.#formats.set(key, (format = { ...formatFromCode(code), written }));
    return format;
  }
}
