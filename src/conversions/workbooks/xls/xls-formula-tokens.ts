// Compiles formulas for XLS. Its grid is small, and it knows fewer functions by number: four
// are those of an add-in, the others of later years are called by name.

import { gridColumns, gridRows } from "../../../core/model/cell-address";
import type { CellPoint } from "../../../formula/types";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import {
  columnWord,
  distance,
  FormulaCompiler,
  type FormulaPlace,
  type FunctionKind,
} from "../binary/formula-compiler";
import { passiveAddins, tokens } from "../binary/formula-tokens";
import { TokenWriter } from "../binary/token-writer";
import type { XlsbFunction } from "../binary/xlsb-functions";
import { xlsU16 } from "./xls-records";

const mostBytes = 8_192; // with the length
const longestText = 255;
const lastNumberedFunction = 367;
const mostArguments = { numbered: 30, future: 254, addin: 254 };

const xlsRows = 65_536;
const xlsColumns = 256;

export class XlsFormulaCompiler extends FormulaCompiler {
  /** In the order of their numbers. */
  readonly addinNames: string[] = [];
  /** Whether a name was called with the worksheet that it belongs to. */
  qualifiedNamesUsed = false;

  protected lastColumn = xlsColumns - 1;
  protected errorSentence = "Unsupported XLS error literal.";
  protected futureConflict = "A workbook name conflicts with an XLS future function.";

  constructor(model: WorkbookModel) {
    const overflow = "XLS formula exceeds 8,192 token bytes.";
    super(model, "XLS", new TokenWriter(mostBytes - 2, overflow));
  }

  /** The formula with its length, as cells and names store it. */
  compile(formula: string, place: FormulaPlace): Buffer {
    const written = this.tokens(formula, place);
    return Buffer.concat([xlsU16(written.length), written]);
  }

  /** The number of an add-in's function. */
  addin(name: string): number {
    const known = this.addinNames.indexOf(name);
    return known >= 0 ? known + 1 : this.addinNames.push(name);
  }

  protected text(value: string): void {
    if (value.length > longestText)
      throw new Error("XLS formula string literals support up to 255 UTF-16 units.");
    this.output.byte(tokens.text, value.length, 1);
    this.output.bytes(Buffer.from(value, "utf16le"));
  }

  protected points(...points: CellPoint[]): void {
    for (const { row, lockRow } of points)
      this.output.uint16(this.#coordinate(row, lockRow, gridRows, xlsRows));
    for (const point of points) {
      const col = this.#coordinate(point.col, point.lockColumn, gridColumns, xlsColumns);
      this.output.uint16(columnWord(col, point));
    }
  }

  /** Relative references of names are distances, which wrap around a smaller grid here. */
  #coordinate(index: number, isLocked: boolean, size: number, xlsSize: number): number {
    if (isLocked || !this.place.nameDefinition) {
      if (index >= xlsSize) throw new Error("XLS references support 256 columns and 65,536 rows.");
      return index;
    }
    const offset = distance(index, size);
    if (offset < -xlsSize / 2 || offset >= xlsSize / 2)
      throw new Error("XLS relative name exceeds the legacy offset range.");
    return offset < 0 ? offset + xlsSize : offset;
  }

  protected sheetEntry(index: number): number {
    return index;
  }

  protected sameSheetEntry(): number {
    return this.sheetCount;
  }

  protected qualifiedNameEntry(): number {
    this.qualifiedNamesUsed = true;
    return this.sheetCount + 1;
  }

  protected kindOf(name: string, { id }: XlsbFunction): FunctionKind {
    if (passiveAddins.has(name)) return "addin";
    return id === undefined || id > lastNumberedFunction ? "future" : "numbered";
  }

  protected addinPrefix(name: string): void {
    this.output.byte(tokens.sheetName);
    this.output.uint16(this.sheetCount + 2);
    this.output.uint32(this.addin(name));
  }

  protected checkArguments(kind: FunctionKind, count: number): void {
    if (count > mostArguments[kind])
      throw new Error("XLS function argument count exceeds the legacy limit.");
  }
}
