// Compiles formulas for XLSB.

import { lastGridColumn } from "../../../core/model/cell-address";
import type { CellPoint } from "../../../formula/types";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import {
  columnWord,
  FormulaCompiler,
  type FormulaPlace,
  type FunctionKind,
} from "../binary/formula-compiler";
import { tokens } from "../binary/formula-tokens";
import { TokenWriter } from "../binary/token-writer";
import type { XlsbFunction } from "../binary/xlsb-functions";
import { xlsbParsedFormula } from "./xlsb-records";

const mostBytes = 16_384;
const longestText = 32_767;
const mostFutureArguments = 254;

/** The list of worksheets begins with two entries for the workbook itself. */
export const firstSheetEntry = 2;

export class XlsbFormulaCompiler extends FormulaCompiler {
  protected lastColumn = lastGridColumn;
  protected errorSentence = "Unsupported XLSB formula error.";
  protected futureConflict = "A workbook name conflicts with a future function.";

  constructor(model: WorkbookModel) {
    const overflow = "XLSB formula token stream exceeds 16,384 bytes.";
    super(model, "XLSB", new TokenWriter(mostBytes, overflow));
  }

  /** The formula with its length, as cells and names store it. */
  compile(formula: string, place: FormulaPlace): Buffer {
    return xlsbParsedFormula(this.tokens(formula, place));
  }

  protected text(value: string): void {
    if (value.length > longestText)
      throw new Error("XLSB formula string exceeds 32,767 characters.");
    this.output.byte(tokens.text);
    this.output.uint16(value.length);
    this.output.bytes(Buffer.from(value, "utf16le"));
  }

  protected points(...points: CellPoint[]): void {
    for (const { row } of points) this.output.uint32(row);
    for (const point of points) this.output.uint16(columnWord(point.col, point));
  }

  protected sheetEntry(index: number): number {
    return firstSheetEntry + index;
  }

  protected sameSheetEntry(): number {
    return firstSheetEntry + this.sheetCount;
  }

  protected qualifiedNameEntry(): number {
    return 0;
  }

  protected kindOf(_name: string, { id }: XlsbFunction): FunctionKind {
    return id === undefined ? "future" : "numbered";
  }

  protected addinPrefix(): void {}

  protected checkArguments(kind: FunctionKind, count: number): void {
    if (kind === "future" && count > mostFutureArguments)
      throw new Error("Use up to 254 arguments for an XLSB future function.");
  }
}
