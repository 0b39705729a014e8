// Compiles formulas for binary workbooks. One walk over the formula's tree serves XLS and
// XLSB, which differ in the width of rows, in how they number worksheets, and in the functions
// that they know by number. What a format can't express refuses the whole export.
//
// A compiler belongs to one export. Newer functions are numbered as they come up, after the
// workbook's names, so names compile before cells: the writer adds a record for each.

import { gridColumns, gridRows } from "../../../core/model/cell-address";
import { rectangleBetween } from "../../../formula/cell-address";
import { checkedTree } from "../../../functions/formula-policy";
import { isSameName } from "../../../formula/identifiers";
import { structuredReference, tableReferenceRange } from "../../../formula/table-references";
import type { CellPoint, FormulaAstNode } from "../../../formula/types";
import { worksheetErrorCode } from "../../../formula/values/worksheet-error-codes";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import type { WorkbookName } from "../../../workbook/model/workbook-name";
import { findNamedRange, nameScope } from "../../../workbook/names/find-name";
import { binaryNumbers, type BinaryFormat } from "./binary-numbers";
import {
  arrayClass,
  controls,
  namedFunction,
  operatorTokens,
  relativeColumn,
  relativeRow,
  tokens,
  valueClass,
} from "./formula-tokens";
import type { TokenWriter } from "./token-writer";
import { argumentTypes, xlsbFunctions, type XlsbFunction } from "./xlsb-functions";

export type FormulaPlace = {
  sheet: string; // of the cell, or the one recorded with a name
  cell?: string; // for table references
  nameDefinition?: boolean;
};

/** What the surroundings of an expression take: cells, or what stands in them. */
type Context = "reference" | "value";

/** How a file calls a function: by its number, or by a name that comes before the arguments. */
export type FunctionKind = "numbered" | "future" | "addin";

type Call = Extract<FormulaAstNode, { kind: "call" }>;
type Range = Extract<FormulaAstNode, { kind: "range" }>;
type Binary = Extract<FormulaAstNode, { kind: "binary" }>;

/** Where an expression stands in the tree: nodes and calls around it. */
type Depth = { nodes: number; calls: number };

const deepestNode = 256;
const deepestCall = 64;

/** Functions that can give cells. */
const referenceFunctions = new Set(["INDEX", "IF", "CHOOSE", "XLOOKUP", "OFFSET"]);

export abstract class FormulaCompiler {
  /** `_xlfn.` and the function, for each newer one that was called, in the order of numbers. */
  readonly futureNames: string[] = [];
  /** Whether a name refers to whichever worksheet uses it. */
  sameSheetUsed = false;

  protected readonly model: WorkbookModel;
  protected readonly format: BinaryFormat;
  protected readonly output: TokenWriter;
  protected readonly sheetCount: number;
  protected place: Required<FormulaPlace> = { sheet: "", cell: "A1", nameDefinition: false };
  readonly #names: readonly WorkbookName[];
  readonly #sheets: ReadonlyMap<string, number>;
  readonly #futures = new Map<string, number>();

  constructor(model: WorkbookModel, format: BinaryFormat, output: TokenWriter) {
    this.model = model;
    this.format = format;
    this.output = output;
    this.sheetCount = model.sheets.length;
    this.#names = model.namedRanges ?? [];
    this.#sheets = new Map(model.sheets.map(({ name }, index) => [name.toLowerCase(), index]));
  }

  // --- What the formats write differently ---

  protected abstract lastColumn: number; // from 0
  protected abstract text(value: string): void;
  protected abstract errorSentence: string;
  /** The columns of each point, with the marks of what is relative, follow the rows. */
  protected abstract points(...points: CellPoint[]): void;
  /** The number under which the file lists a worksheet. */
  protected abstract sheetEntry(index: number): number;
  protected abstract sameSheetEntry(): number;
  protected abstract qualifiedNameEntry(): number;
  protected abstract kindOf(name: string, row: XlsbFunction): FunctionKind;
  protected abstract addinPrefix(name: string): void;
  protected abstract checkArguments(kind: FunctionKind, count: number): void;
  protected abstract futureConflict: string;

  /** The bare tokens. */
  protected tokens(
    formula: string,
    { sheet, cell = "A1", nameDefinition = false }: FormulaPlace,
  ): Buffer {
    if (!this.#sheets.has(sheet.toLowerCase()))
      throw new Error(`Invalid ${this.format} formula worksheet.`);
    const tree = this.#named(() => checkedTree(formula));
    this.place = { sheet, cell, nameDefinition };
    const context = nameDefinition ? "reference" : "value";
    return this.output.finish(() => this.#node(tree, context, { nodes: 0, calls: 0 }));
  }

  /** The number of the name under which the file calls a newer function. */
  future(name: string): number {
    const known = this.#futures.get(name);
    if (known) return known;
    const label = `_xlfn.${name}`;
    const isTaken = this.#names.some(
      (entry) => nameScope(entry) === "" && isSameName(entry.name, label),
    );
    if (isTaken) throw new Error(this.futureConflict);
    this.futureNames.push(label);
    const number = this.#names.length + this.futureNames.length;
    this.#futures.set(name, number);
    return number;
  }

  // --- Expressions ---

  #node(node: FormulaAstNode, context: Context, depth: Depth): void {
    if (depth.nodes > deepestNode || depth.calls > deepestCall)
      throw new Error(`${this.format} formula nesting exceeds its supported limit.`);
    const below = { ...depth, nodes: depth.nodes + 1 };
    const { output } = this;
    switch (node.kind) {
      case "number":
        return this.#number(node.value);
      case "string":
        return this.text(node.value);
      case "boolean":
        return output.byte(tokens.boolean, node.value ? 1 : 0);
      case "error": {
        const code = worksheetErrorCode(node.value);
        if (code === undefined) throw new Error(this.errorSentence);
        return output.byte(tokens.error, code - 2000);
      }
      case "missing":
        return output.byte(tokens.missing);
      case "group":
        this.#node(node.value, context, below);
        return output.byte(tokens.parentheses);
      case "unary":
        if (node.operator === "-" && node.value.kind === "number")
          return this.#number(-node.value.value);
        this.#node(node.value, "value", below);
        return output.byte(unaryTokens[node.operator]);
      case "binary": {
        const rows = this.#wholeRows(node);
        if (rows) return this.#area(undefined, ...rows, context);
        const operands = node.operator === ":" ? "reference" : "value";
        this.#node(node.left, operands, below);
        this.#node(node.right, operands, below);
        return output.byte(operatorTokens.get(node.operator)!);
      }
      case "cell":
        return this.#cell(node.sheet, node.point, context);
      case "range":
        return this.#range(node, context);
      case "name":
        return this.#name(node.name, node.sheet, context);
      case "structured":
        return this.#table(node.value, context);
      case "call":
        return this.#call(node, context, { ...below, calls: depth.calls + 1 });
    }
  }

  #number(value: number): void {
    if (Number.isInteger(value) && value >= 0 && value <= 0xffff) {
      this.output.byte(tokens.integer);
      this.output.uint16(value);
    } else {
      this.output.byte(tokens.number);
      this.output.bytes(binaryNumbers(this.format).double(value));
    }
  }

  // --- References ---

  /** The ends of `1:3`, which reads as a range between two numbers. */
  #wholeRows({ operator, left, right }: Binary): [CellPoint, CellPoint] | undefined {
    if (operator !== ":" || left.kind !== "number" || right.kind !== "number") return undefined;
    const rows = [left.value, right.value];
    if (!rows.every((row) => Number.isInteger(row) && row >= 1 && row <= gridRows))
      return undefined;
    const [first, last] = rows.map((row) => ({ row: row - 1, lockRow: false, lockColumn: true }));
    return [
      { ...first!, col: 0 },
      { ...last!, col: this.lastColumn },
    ];
  }

  #cell(sheet: string | undefined, point: CellPoint, context: Context): void {
    const inClass = context === "value" ? valueClass : 0;
    this.#reference(sheet, tokens.cell + inClass, tokens.sheetCell + inClass);
    this.points(point);
  }

  #range({ sheet, first, last, lastWorksheetRelative }: Range, context: Context): void {
    if (!lastWorksheetRelative) return this.#area(sheet, first, last, context);
    this.output.byte(tokens.subexpression);
    const length = this.output.reserve(1);
    this.#cell("", first, "reference");
    this.#cell("", last, "reference");
    this.output.byte(tokens.range);
    this.output.put(length, this.output.length - length - 2);
  }

  #area(sheet: string | undefined, one: CellPoint, other: CellPoint, context: Context): void {
    const inClass = context === "value" ? arrayClass : 0;
    this.#reference(sheet, tokens.area + inClass, tokens.sheetArea + inClass);
    // Each row and each column keeps its own "$" when the ends change places.
    const isDistance = this.place.nameDefinition;
    const rowOf = ({ row, lockRow }: CellPoint) =>
      isDistance && !lockRow ? distance(row, gridRows) : row;
    const columnOf = ({ col, lockColumn }: CellPoint) =>
      isDistance && !lockColumn ? distance(col, gridColumns) : col;
    const [top, bottom] = rowOf(one) <= rowOf(other) ? [one, other] : [other, one];
    const [left, right] = columnOf(one) <= columnOf(other) ? [one, other] : [other, one];
    this.points(corner(top, left), corner(bottom, right));
  }

  /** `sheet` is empty for the worksheet that uses the name. */
  #reference(sheet: string | undefined, plain: number, onSheet: number): void {
    if (sheet === undefined) return this.output.byte(plain);
    this.output.byte(onSheet);
    this.output.uint16(this.#entryOf(sheet));
  }

  #entryOf(sheet: string): number {
    if (sheet === "") {
      if (!this.place.nameDefinition)
        throw new Error(`Worksheet-relative ${this.format} references require a defined name.`);
      this.sameSheetUsed = true;
      return this.sameSheetEntry();
    }
    const index = this.#sheets.get(sheet.toLowerCase());
    if (index === undefined)
      throw new Error(`${this.format} formula refers to an unavailable worksheet.`);
    return this.sheetEntry(index);
  }

  #name(name: string, sheet: string | undefined, context: Context): void {
    const scope = sheet ?? (this.place.nameDefinition ? "" : this.place.sheet);
    const found = findNamedRange(this.model, scope, name);
    if (!found)
      throw new Error(`${this.format} cannot preserve an unresolved workbook name: ${name}`);
    const inClass = context === "value" ? valueClass : 0;
    if (sheet === undefined) this.output.byte(tokens.name + inClass);
    else {
      this.output.byte(tokens.sheetName + inClass);
      this.output.uint16(this.qualifiedNameEntry());
    }
    this.output.uint32(this.#names.indexOf(found) + 1);
  }

  /** The table's cells as they are now: binary files know no tables in formulas. */
  #table(text: string, context: Context): void {
    const { sheet: current, cell } = this.place;
    const reference = structuredReference(text)!;
    const found = tableReferenceRange(this.model.sheets, current, cell, reference);
    const { start, end } = rectangleBetween(found.start, found.end);
    const locked = { lockColumn: true, lockRow: true };
    this.#area(found.sheet, { ...start, ...locked }, { ...end, ...locked }, context);
  }

  // --- Functions ---

  #call({ name: written, args }: Call, context: Context, depth: Depth): void {
    const name = written.toUpperCase();
    const row = xlsbFunctions.get(name);
    if (!row) throw new Error(`Unsupported ${this.format} function: ${name}`);
    const types = this.#named(() => argumentTypes(row, args.length));
    const kind = this.kindOf(name, row);
    // The outer call takes its number before those in its arguments.
    if (kind === "future") {
      const number = this.future(name);
      this.output.byte(tokens.name);
      this.output.uint32(number);
    } else if (kind === "addin") this.addinPrefix(name);

    const isFixed = kind === "numbered" && row.arity !== null;
    const argument = (index: number) =>
      this.#node(args[index]!, types[index] === "v" ? "value" : "reference", depth);
    const skips = new Skips(this.output, isFixed ? 3 : 4);
    if (kind === "numbered" && name === "IF") this.#if(args.length, argument, skips);
    else if (kind === "numbered" && name === "IFERROR") this.#ifError(argument, skips);
    else if (kind === "numbered" && name === "CHOOSE") this.#choose(args.length, argument, skips);
    else args.forEach((_, index) => argument(index));
    this.checkArguments(kind, args.length);
    skips.end();

    const isReference = context === "reference" && referenceFunctions.has(name);
    const inClass = isReference ? 0 : valueClass;
    if (isFixed) this.output.byte(tokens.function + inClass);
    else
      this.output.byte(
        tokens.countedFunction + inClass,
        kind === "numbered" ? args.length : args.length + 1,
      );
    this.output.uint16(kind === "numbered" ? row.id! : namedFunction);
  }

  #if(count: number, argument: (index: number) => void, skips: Skips): void {
    argument(0);
    const otherwise = skips.control(controls.if);
    argument(1);
    skips.add();
    skips.here(otherwise);
    if (count < 3) return;
    argument(2);
    skips.add();
  }

  #ifError(argument: (index: number) => void, skips: Skips): void {
    argument(0);
    const otherwise = skips.control(controls.ifError);
    argument(1);
    skips.here(otherwise);
    skips.add();
  }

  #choose(count: number, argument: (index: number) => void, skips: Skips): void {
    argument(0);
    const choices = count - 1;
    this.output.byte(tokens.control, controls.choose);
    this.output.uint16(choices);
    const table = this.output.reserve(choices + 1);
    for (let choice = 0; choice < choices; choice++) {
      this.output.put(table + 2 * choice, this.output.length - table);
      argument(choice + 1);
      skips.add();
    }
    this.output.put(table + 2 * choices, this.output.length - table);
  }

  /** Shared code speaks of XLSB; its sentences reach the user in the name of this format. */
  #named<Result>(run: () => Result): Result {
    try {
      return run();
    } catch (error) {
      const { message } = error as Error;
      throw new Error(message.replaceAll("XLSB", this.format), { cause: error });
    }
  }
}

const unaryTokens = { "+": tokens.plus, "-": tokens.minus, "%": tokens.percent } as const;

function corner(row: CellPoint, column: CellPoint): CellPoint {
  return {
    row: row.row,
    lockRow: row.lockRow,
    col: column.col,
    lockColumn: column.lockColumn,
  };
}

/** How far a relative reference of a name leads: the last row or column is one back. */
export function distance(index: number, size: number): number {
  return index >= size / 2 ? index - size : index;
}

/** The column as both formats write it. */
export function columnWord(col: number, { lockColumn, lockRow }: CellPoint): number {
  return col | (lockColumn ? 0 : relativeColumn) | (lockRow ? 0 : relativeRow);
}

/** Control tokens lead past the branches that aren't taken, up to the last byte of the call. */
class Skips {
  readonly #output: TokenWriter;
  readonly #callLength: number;
  readonly #places: number[] = [];

  constructor(output: TokenWriter, callLength: number) {
    this.#output = output;
    this.#callLength = callLength;
  }

  /** Gives the place of the distance, which is counted from behind it. */
  control(kind: number): number {
    this.#output.byte(tokens.control, kind);
    return this.#output.reserve(1);
  }

  here(place: number): void {
    this.#output.put(place, this.#output.length - place - 2);
  }

  add(): void {
    this.#places.push(this.control(controls.skip));
  }

  end(): void {
    const end = this.#output.length + this.#callLength - 1;
    for (const place of this.#places) this.#output.put(place, end - place - 2);
  }
}
