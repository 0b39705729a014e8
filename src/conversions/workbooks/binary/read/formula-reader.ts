// Turns compiled formulas back into text.
//
// Definitions of names are read strictly, and so are all formulas of workbooks that use names
// in unusual ways: whatever has no place in our formulas refuses the file, and each operation
// gets parentheses. Other formulas are read as people typed them. What nobody can calculate
// here becomes a text that isn't understood, so that its cell keeps the value.

import { gridColumns, gridRows } from "../../../../core/model/cell-address";
import { getColName } from "../../../../formula/cell-address";
import { quotedSheet } from "../../../../formula/formula-scanner";
import { operatorBindings } from "../../../../formula/formula-tokens";
import { worksheetErrorText } from "../../../../formula/values/worksheet-error-codes";
import {
  controls,
  namedFunction,
  operatorTokens,
  passiveAddins,
  relativeColumn,
  relativeRow,
  tokens as ids,
} from "../formula-tokens";
import { xlsbFunctions } from "../xlsb-functions";
import { refuseBinaryNames, type BinaryBook, type SheetEntry } from "./binary-book";
import { ByteReader } from "./byte-reader";

/** The cell that a formula belongs to. Nothing for definitions of names. */
type FormulaCell = { sheet: number; row: number; col: number };

const longestFormula = 16_384; // bytes
const mostTokens = 8_192;
const longestText = 32_768;
const highestStack = 4_096;

/**
 * Keyed by the number in the tokens. Functions without a number end up under undefined, which a
 * number read from a formula can't match.
 */
const functions = new Map([...xlsbFunctions].map(([name, row]) => [row.id, { ...row, name }]));
const operators = new Map([...operatorTokens].map(([operator, id]) => [id, operator]));
const futureFunction = /^_xlfn\.[A-Za-z_][A-Za-z0-9_.]*$/;
const plainSheet = /^[A-Za-z_][A-Za-z0-9_.]*$/;

/** How tightly a text holds together, beside the operators' own bindings. */
const bindings = { sign: 6, percent: 7, range: 8, whole: 9, enclosed: 10 };

const deletedCell = "#REF!";
const otherWorkbook = "'[1]'!"; // refused wherever it stands
/** A formula with this text leaves its value behind. */
export const notUnderstood = "{}";

/** Their bytes in each format, and the text that takes their place. */
const otherTokens = new Map<number, { XLS: number; XLSB: number; gives?: string }>([
  [0x18, { XLS: 5, XLSB: 13, gives: notUnderstood }], // cells of a table
  [0x20, { XLS: 7, XLSB: 14, gives: notUnderstood }], // a constant list
  [0x26, { XLS: 6, XLSB: 6 }], // what follows are several ranges
  [0x27, { XLS: 6, XLSB: 6 }],
  [0x28, { XLS: 6, XLSB: 6 }],
  [0x2a, { XLS: 4, XLSB: 6, gives: deletedCell }],
  [0x2b, { XLS: 8, XLSB: 12, gives: deletedCell }],
  [0x3c, { XLS: 6, XLSB: 8, gives: deletedCell }],
  [0x3d, { XLS: 10, XLSB: 14, gives: deletedCell }],
]);

/**
 * A finished part of the formula; `binding` tells whether a tighter operator around it needs
 * parentheses.
 */
type Piece = { text: string; binding: number };

/** In parentheses, but never in two: a formula would grow with each export and import. */
function enclosed({ text, binding }: Piece): string {
  return binding === bindings.enclosed ? text : `(${text})`;
}

/**
 * Works as a stack machine: operands push their text, operators and functions pop what they use
 * and push the joined text. Cell A1, the number 2 and a plus become `A1`, then `2`, then `A1+2`,
 * or `(A1+2)` in strict reading. A reader consumes its tokens, so it serves for one formula.
 */
export class FormulaReader {
  readonly #book: BinaryBook;
  readonly #cell: FormulaCell | undefined;
  readonly #isStrict: boolean;
  readonly #input: ByteReader;
  readonly #stack: Piece[] = [];

  /**
   * Without a cell the reading is strict by default. A caller can also pass a cell and ask for
   * strictness, so the two are tested separately below.
   */
  constructor(book: BinaryBook, tokens: Uint8Array, cell?: FormulaCell, isStrict = !cell) {
    this.#book = book;
    this.#cell = cell;
    this.#isStrict = isStrict;
    this.#input = new ByteReader(tokens);
    if (tokens.length > longestFormula) refuseBinaryNames();
  }

  read(): string {
    for (let count = 1; this.#input.left > 0; count++) {
      if (count > mostTokens) refuseBinaryNames();
      const byte = this.#input.byte();
      // From 0x20 on, a token comes in variants that differ only in higher bits; folding them
      // gives one id, as 0x44 and 0x64 both become 0x24.
      this.#token(byte < 0x20 ? byte : (byte & 0x1f) | 0x20);
    }
    // An empty formula is refused by this pop, and one that leaves more than one text by the next
    // line.
    const { text } = this.#pop();
    if (this.#stack.length > 0) refuseBinaryNames();
    return text;
  }

  #token(id: number): void {
    const input = this.#input;
    switch (id) {
      case ids.plus:
      case ids.minus: {
        const sign = id === ids.plus ? "+" : "-";
        // A percent sign holds tighter than a sign, so 5, percent, minus give `-5%`, but 5, minus,
        // percent give `(-5)%`. Strict reading encloses the operand either way.
        return this.#push(sign + this.#signed(bindings.sign), bindings.sign);
      }
      case ids.percent:
        return this.#push(`${this.#signed(bindings.percent)}%`, bindings.percent);
      case ids.parentheses:
        return this.#push(enclosed(this.#pop()), bindings.enclosed);
      case ids.missing:
        // Keeps the place of an argument left out: three texts, the middle one empty, join to
        // `IF(A1,,2)`.
        return this.#push("");
      case ids.text: {
        // XLSB stores the length in two bytes; XLS in one, followed by the width. Arguments are
        // evaluated from left to right, so the length is read first.
        const text =
          this.#book.format === "XLSB"
            ? input.wideText(input.uint16())
            : input.text(input.byte(), input.byte());
        return this.#push(`"${text.replaceAll('"', '""')}"`);
      }
      case ids.control:
        return this.#control(input.byte(), input.uint16());
      case ids.error:
        return this.#push(worksheetErrorText(2000 + input.byte()) ?? refuseBinaryNames());
      case ids.boolean:
        return this.#push(["FALSE", "TRUE"][input.byte()] ?? refuseBinaryNames());
      case ids.integer:
        return this.#push(String(input.uint16()));
      case ids.number: {
        const number = input.double();
        if (!Number.isFinite(number)) refuseBinaryNames();
        return this.#push(String(number), number < 0 ? bindings.sign : undefined);
      }
      case ids.function: {
        const { arity, name } = functions.get(input.uint16()) ?? refuseBinaryNames();
        return this.#call(arity ?? refuseBinaryNames(), name);
      }
      case ids.countedFunction: {
        const count = input.byte();
        const number = input.uint16();
        if (number === namedFunction) return this.#callNamed(count);
        return this.#call(count, functions.get(number)?.name ?? refuseBinaryNames());
      }
      case ids.name:
        return this.#push(this.#name(input.uint32()));
      case ids.sheetName: {
        const entry = this.#book.entries[input.uint16()] ?? refuseBinaryNames();
        return this.#push(this.#name(input.uint32(), entry));
      }
      case ids.cell:
        return this.#push(this.#points(1));
      case ids.area:
        return this.#push(this.#points(2));
      case ids.subexpression: // its tokens follow
        return void input.uint16();
      case ids.sheetCell:
      case ids.sheetArea: {
        const qualifier = this.#qualifier(this.#book.entries[input.uint16()]);
        // Read also for a deleted worksheet, as the next token begins only after these bytes.
        const points = this.#points(id === ids.sheetCell ? 1 : 2);
        return this.#push(qualifier === undefined ? deletedCell : qualifier + points);
      }
      default: {
        const operator = operators.get(id);
        if (operator) this.#operation(operator);
        else if (this.#isStrict) refuseBinaryNames();
        else this.#otherToken(id);
      }
    }
  }

  // --- The texts so far ---

  #push(text: string, binding: number = bindings.whole): void {
    if (text.length > longestText || this.#stack.length > highestStack) refuseBinaryNames();
    this.#stack.push({ text, binding });
  }

  #pop(): Piece {
    return this.#stack.pop() ?? refuseBinaryNames();
  }

  /** The last text, in parentheses where it would fall apart. */
  #operand(binding: number): string {
    const piece = this.#pop();
    return piece.binding < binding && !this.#isStrict ? `(${piece.text})` : piece.text;
  }

  #signed(binding: number): string {
    const piece = this.#pop();
    return this.#isStrict || piece.binding < binding ? enclosed(piece) : piece.text;
  }

  #operation(operator: string): void {
    const isRange = operator === ":";
    const binding = isRange ? bindings.range : operatorBindings.get(operator as "+")!;
    // The right side is on top of the stack, so it is popped first. It has to bind one step
    // tighter: A1, B1, C1, minus, minus give `A1-(B1-C1)`, while A1, B1, minus, C1, minus give
    // `A1-B1-C1`. Ranges mean the same in either grouping.
    const right = this.#operand(isRange ? binding : binding + 1);
    const left = this.#operand(binding);
    const text = left + operator + right;
    if (this.#isStrict && !isRange) this.#push(`(${text})`, bindings.enclosed);
    else this.#push(text, binding);
  }

  #control(kind: number, value: number): void {
    // The short form of SUM takes one argument and names no function. A choice is followed by a
    // table of 16-bit places that must be skipped: a value of 3 means 8 bytes. Other kinds leave
    // no trace in the text.
    if (kind & controls.sum) this.#push(`SUM(${this.#pop().text})`);
    else if (kind & controls.choose) this.#input.bytes(2 * (value + 1)); // where each choice begins
  }

  // --- Functions ---

  #call(count: number, name: string): void {
    this.#push(`${name}(${this.#arguments(count).join(",")})`);
  }

  #callNamed(count: number): void {
    // The function's name lies below its arguments and is counted with them: count 3 over
    // `_xlfn.CONCAT`, `A1`, `B1` gives `_xlfn.CONCAT(A1,B1)`.
    const [name = "", ...args] = this.#arguments(count);
    if (!futureFunction.test(name) && !passiveAddins.has(name)) refuseBinaryNames();
    this.#push(`${name}(${args.join(",")})`);
  }

  #arguments(count: number): string[] {
    // Without this check, a count of 3 on two texts would make a start of -1, and `splice` would
    // take just the last one.
    if (count > this.#stack.length) refuseBinaryNames();
    return this.#stack.splice(this.#stack.length - count).map(({ text }) => text);
  }

  // --- References ---

  /** The rows of all points come before their columns. */
  #points(count: 1 | 2): string {
    const isWide = this.#book.format === "XLSB";
    const rows = Array.from({ length: count }, () =>
      isWide ? this.#input.uint32() : this.#input.uint16(),
    );
    // `Array.from` has read the rows by now, so the columns follow in order: an area is stored as
    // row, row, column, column.
    return rows.map((row) => this.#point(row, this.#input.uint16())).join(":");
  }

  /**
   * `word` holds the column in its lower 14 bits and the two relative flags above them; rows and
   * columns count from 0.
   */
  #point(row: number, word: number): string {
    const lockRow = !(word & relativeRow);
    const lockColumn = !(word & relativeColumn);
    let col = word & 0x3fff;
    if (this.#book.format === "XLS") {
      if (col > 255) refuseBinaryNames();
      // Names reach back around the edge of the grid, which is further away here.
      if (!this.#cell && !lockColumn && col >= 128) col += gridColumns - 256;
      // Row 65,535 stands for one row above the first and becomes `gridRows - 1`, which is still
      // that.
      if (!this.#cell && !lockRow && row >= 32_768) row += gridRows - 65_536;
    }
    if (row >= gridRows || col >= gridColumns) refuseBinaryNames();
    return (lockColumn ? "$" : "") + getColName(col) + (lockRow ? "$" : "") + (row + 1);
  }

  /** Formulas that were filled down store how far away a cell is. */
  #sharedPoints(count: 1 | 2): string {
    if (this.#book.format === "XLS") refuseBinaryNames();
    const { row, col } = this.#cell!;
    const rows = Array.from({ length: count }, () => this.#input.uint32());
    return rows
      .map((distance) => {
        const word = this.#input.uint16();
        const columns = word & 0x3fff;
        // Steps back are stored as large steps forward: from column 5, a distance of `gridColumns
        // - 1` wraps around to column 4.
        const column = word & relativeColumn ? (col + columns) % gridColumns : columns;
        const line = word & relativeRow ? (row + distance) % gridRows : distance;
        return this.#point(line, column | (word & ~0x3fff));
      })
      .join(":");
  }

  /** Nothing for a deleted worksheet. */
  #qualifier(entry: SheetEntry | undefined): string | undefined {
    const { link, first, last } = entry ?? refuseBinaryNames();
    const kind = this.#book.links[link]?.kind;
    // In a name, the sheet on which it is used is meant, written as `!A1`.
    if (kind === "same" && !this.#cell && first === -2) return "!";
    if (!this.#isStrict) {
      if (kind === "other") return otherWorkbook;
      if (first < 0) return undefined;
      // `Jan!` loses its mark, so that Jan to Mar become `Jan:Mar!`.
      if (first !== last) return `${this.#sheet(first).slice(0, -1)}:${this.#sheet(last)}`;
    }
    // A deleted worksheet passes with equal negative indexes and is refused in `#sheet`, where no
    // name has that index.
    if (kind !== "self" || first !== last) refuseBinaryNames();
    return this.#sheet(first);
  }

  #sheet(index: number): string {
    const name = this.#book.sheets[index] ?? refuseBinaryNames();
    return plainSheet.test(name) ? `${name}!` : quotedSheet(name);
  }

  #name(number: number, entry?: SheetEntry): string {
    const link = entry && this.#book.links[entry.link];
    if (link?.kind === "addin") {
      const isWhole = entry!.first === -2 && entry!.last === -2;
      return (isWhole && link.functions[number - 1]) || refuseBinaryNames();
    }
    if (link?.kind === "other" && !this.#isStrict) return `${otherWorkbook}Name`;
    const { name, sheet } = this.#book.names[number - 1] ?? refuseBinaryNames();
    // Built-in names are listed without their text; they keep their number but can't be referred
    // to.
    if (name === undefined) refuseBinaryNames();
    if (entry) {
      if (link?.kind !== "self" || entry.first !== entry.last) refuseBinaryNames();
      // A name's own sheet wins. For a name of the whole workbook the entry's sheet serves, or the
      // first one for a negative index such as -2.
      return this.#sheet(sheet ?? Math.max(entry.first, 0)) + name;
    }
    return sheet === undefined || sheet === this.#cell?.sheet ? name : this.#sheet(sheet) + name;
  }

  // --- What has no place in our formulas ---

  #otherToken(id: number): void {
    const other = otherTokens.get(id);
    if (id === ids.sharedCell) this.#push(this.#sharedPoints(1));
    else if (id === ids.sharedArea) this.#push(this.#sharedPoints(2));
    else if (id === ids.commonCells || id === ids.union) {
      const separator = id === ids.commonCells ? " " : ",";
      const right = this.#pop().text;
      // A union needs its parentheses: in `SUM((A1,B1))` the comma would otherwise divide
      // arguments.
      this.#push(`(${this.#pop().text}${separator}${right})`);
    } else if (other) {
      this.#input.bytes(other[this.#book.format]);
      // Those without a text only precede other tokens, which push the text themselves.
      if (other.gives) this.#push(other.gives);
    } else refuseBinaryNames();
  }
}
