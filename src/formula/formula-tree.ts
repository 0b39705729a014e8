// Parses formulas into syntax trees. The parser keeps its own stack, so no formula,
// however deeply nested, can exhaust that of the program.

import { gridCellPoint, identifierSource, withoutFilePrefix } from "./identifiers";
import { quotedEnd, sheetQualifier, skipSpace } from "./formula-scanner";
import { errorLiteral, numberLiteral, operatorAt, operatorBindings } from "./formula-tokens";
import { deepFormula, refuse } from "./refusal";
import { structuredReference } from "./table-references";
import { whyUnreadable } from "./unreadable-formula";
import type { BinaryOperator, CellPoint, ErrorLiteral, FormulaAstNode } from "./types";

const mostNodes = 8_192;
const deepestNesting = 128;
const mostArguments = 255;

/** Parses a formula without its "=". Throws a sentence where it is wrong, too long or too deep. */
export function writtenTree(text: string): FormulaAstNode {
  return new FormulaParser(text).parse();
}

// Every entry calculates the same formulas anew.
const calculatedTrees = new Map<string, FormulaAstNode>();
let rememberedCharacters = 0;
const mostRememberedCharacters = 1_000_000;

/**
 * Parses a formula to calculate it, with or without "=", whether or not the policy would
 * accept it: what isn't known has an error for its value.
 */
export function calculatedTree(formula: string): FormulaAstNode {
  const known = calculatedTrees.get(formula);
  if (known) return known;
  const tree = new FormulaParser(formula.replace(/^=/, ""), { isCalculated: true }).parse();
  rememberedCharacters += formula.length;
  if (rememberedCharacters > mostRememberedCharacters) {
    calculatedTrees.clear();
    rememberedCharacters = formula.length;
  }
  calculatedTrees.set(formula, tree);
  return tree;
}

/** What has been read and still waits for its right side or its end. */
type Pending =
  | { kind: "infix"; operator: BinaryOperator; binding: number; left: FormulaAstNode }
  | { kind: "sign"; operator: "+" | "-" }
  | { kind: "group" }
  | { kind: "call"; name: string; args: FormulaAstNode[] };

const missing: FormulaAstNode = { kind: "missing" };

const rangeBinding = 8; // tighter than any other operator

const cell = /\$?[A-Za-z]{1,3}\$?[0-9]{1,7}(?![\p{L}\p{N}_.(\\])/uy;
const identifier = new RegExp(identifierSource, "uy");

const openGroup: Pending = { kind: "group" };

class FormulaParser {
  readonly #text: string;
  readonly #isCalculated: boolean;
  readonly #hasTables: boolean;
  readonly #hasSheets: boolean;
  readonly #pending: Pending[] = [];
  #at = 0;
  #nodes = 0;
  #depth = 0;

  constructor(text: string, { isCalculated = false } = {}) {
    this.#text = text;
    this.#isCalculated = isCalculated;
    this.#hasTables = text.includes("[");
    this.#hasSheets = text.includes("!");
  }

  parse(): FormulaAstNode {
    for (;;) {
      const operand = this.#operand();
      const whole = operand && this.#continueAfter(operand);
      if (whole) return whole;
    }
  }

  /** Reads one operand. Gives nothing after something that only opens before one. */
  #operand(): FormulaAstNode | undefined {
    this.#skipSpace();
    const character = this.#text[this.#at];
    const top = this.#pending.at(-1);
    if (top?.kind === "call" && (character === "," || character === ")"))
      return this.#node(missing);

    if (character === "(") {
      for (; this.#text[this.#at] === "("; this.#at++) {
        this.#deepen();
        this.#pending.push(openGroup);
      }
      return undefined;
    }
    this.#deepen();
    if ((character === "+" || character === "-") && !isRange(top)) {
      this.#at++;
      this.#pending.push({ kind: "sign", operator: character });
      return undefined;
    }
    const value = this.#leaf();
    return value && this.#endPrimary(value);
  }

  /** A value, a reference, or a whole call without arguments. Gives nothing where a call opens. */
  #leaf(): FormulaAstNode | undefined {
    const text = this.#text;
    const start = this.#at;
    if (text[start] === '"') {
      this.#at = quotedEnd(text, start) ?? this.#fail();
      const value = text.slice(start + 1, this.#at - 1).replaceAll('""', '"');
      return this.#node({ kind: "string", value });
    }
    const table = this.#hasTables ? structuredReference(text, start) : undefined;
    if (table) {
      this.#at += table.length;
      return this.#node({ kind: "structured", value: text.slice(start, this.#at) });
    }

    const qualifier = this.#hasSheets ? sheetQualifier(text, start) : undefined;
    if (qualifier) this.#at = qualifier.end;
    const sheet = qualifier && { sheet: qualifier.sheet };
    const error = this.#take(errorLiteral);
    if (error) return this.#node({ kind: "error", value: error as ErrorLiteral });
    const point = this.#point();
    if (point) return this.#node({ kind: "cell", ...sheet, point });
    const digits = qualifier ? undefined : this.#take(numberLiteral);
    if (digits) {
      const value = Number(digits);
      if (Number.isFinite(value)) return this.#node({ kind: "number", value });
      return this.#isCalculated ? this.#node({ kind: "error", value: "#NUM!" }) : this.#fail();
    }

    const name = this.#take(identifier) ?? this.#fail();
    if (sheet) return sheet.sheet ? this.#node({ kind: "name", ...sheet, name }) : this.#fail();
    const parenthesis = skipSpace(text, this.#at);
    if (text[parenthesis] === "(") return this.#openCall(name, parenthesis);
    const upper = name.toUpperCase();
    if (upper === "TRUE" || upper === "FALSE")
      return this.#node({ kind: "boolean", value: upper === "TRUE" });
    return this.#node({ kind: "name", name });
  }

  #openCall(written: string, parenthesis: number): FormulaAstNode | undefined {
    const name = withoutFilePrefix(written).toUpperCase();
    this.#at = parenthesis + 1;
    this.#skipSpace();
    if (this.#text[this.#at] === ")") {
      this.#at++;
      return this.#node({ kind: "call", name, args: [] });
    }
    this.#pending.push({ kind: "call", name, args: [] });
    return undefined;
  }

  #point(): CellPoint | undefined {
    const written = this.#take(cell);
    if (!written) return undefined;
    const point = gridCellPoint(written);
    if (!point) this.#at -= written.length;
    return point;
  }

  /** Reads on after an operand, up to where the next one is due. Gives the tree at the end. */
  #continueAfter(operand: FormulaAstNode): FormulaAstNode | undefined {
    let value = operand;
    let isPrimary = true; // only a primary can be the left end of a range
    for (;;) {
      this.#skipSpace();
      const character = this.#text[this.#at];
      if (character === ")" && this.#pending.at(-1) === openGroup) {
        value = this.#closeGroups(value);
        isPrimary = true;
        continue;
      }
      if (character === "%") {
        this.#at++;
        value = this.#node({ kind: "unary", operator: "%", value });
        isPrimary = false;
        continue;
      }
      if (character === ":" && isPrimary) {
        this.#at++;
        this.#pending.push({ kind: "infix", operator: ":", binding: rangeBinding, left: value });
        return undefined;
      }
      const operator = operatorAt(this.#text, this.#at);
      if (operator) {
        this.#at += operator.length;
        const binding = operatorBindings.get(operator)!;
        const left = this.#combine(value, binding);
        this.#pending.push({ kind: "infix", operator, binding, left });
        return undefined;
      }

      value = this.#combine(value, 0);
      const top = this.#pending.at(-1);
      if (!top && this.#at === this.#text.length) return value;
      if (character === "," && top?.kind === "call") {
        if (top.args.push(value) === mostArguments && !this.#isCalculated)
          throw new Error("Use up to 255 XLSB function arguments.");
        this.#at++;
        return undefined;
      }
      if (character !== ")" || !top) return this.#fail();
      this.#at++;
      this.#pending.pop();
      value = this.#endPrimary(this.#node(closed(top, value)));
      isPrimary = true;
    }
  }

  #closeGroups(inner: FormulaAstNode): FormulaAstNode {
    let value = inner;
    for (; this.#text[this.#at] === ")" && this.#pending.at(-1) === openGroup; this.#at++) {
      this.#pending.pop();
      value = this.#endPrimary(this.#node({ kind: "group", value }));
    }
    return value;
  }

  /** Finishes the operations on the left that bind at least this tightly. */
  #combine(operand: FormulaAstNode, binding: number): FormulaAstNode {
    let value = operand;
    for (;;) {
      const top = this.#pending.at(-1);
      if (top?.kind === "sign") {
        this.#depth--;
        value = this.#node({ kind: "unary", operator: top.operator, value });
      } else if (top?.kind === "infix" && top.binding >= binding) {
        const { operator, left } = top;
        value = this.#node({ kind: "binary", operator, left, right: value });
      } else return value;
      this.#pending.pop();
    }
  }

  /** A primary is complete. After a ":" it is the right end of a range. */
  #endPrimary(right: FormulaAstNode): FormulaAstNode {
    this.#depth--;
    const top = this.#pending.at(-1);
    if (!isRange(top)) return right;
    this.#pending.pop();
    const { left } = top;
    const leftSheet = left.kind === "cell" ? left.sheet : undefined;
    if (right.kind === "cell" && right.sheet === "" && leftSheet !== "") return this.#fail();
    if (
      left.kind !== "cell" ||
      right.kind !== "cell" ||
      (right.sheet !== undefined && right.sheet !== leftSheet)
    )
      return this.#node({ kind: "binary", operator: ":", left, right });
    return this.#node({
      kind: "range",
      ...(leftSheet === undefined ? undefined : { sheet: leftSheet }),
      first: left.point,
      last: right.point,
      ...(right.sheet === "" ? { lastWorksheetRelative: true } : undefined),
    });
  }

  #take(pattern: RegExp): string | undefined {
    const start = this.#at;
    pattern.lastIndex = start;
    if (!pattern.test(this.#text)) return undefined;
    this.#at = pattern.lastIndex;
    return this.#text.slice(start, this.#at);
  }

  #skipSpace(): void {
    this.#at = skipSpace(this.#text, this.#at);
  }

  #node(node: FormulaAstNode): FormulaAstNode {
    if (++this.#nodes > mostNodes && !this.#isCalculated)
      throw new Error("XLSB formula exceeds its node limit.");
    return node;
  }

  #deepen(): void {
    if (++this.#depth <= deepestNesting) return;
    if (this.#isCalculated) refuse(deepFormula);
    throw new Error("XLSB formula nesting exceeds 128 levels.");
  }

  #fail(): never {
    const at = skipSpace(this.#text, this.#at);
    if (this.#isCalculated) refuse(whyUnreadable(this.#text, at));
    throw new Error(
      `Unsupported XLSB formula syntax at character ${at + 1}. The original file is unchanged.`,
    );
  }
}

type PendingInfix = Extract<Pending, { kind: "infix" }>;

function isRange(pending: Pending | undefined): pending is PendingInfix {
  return pending?.kind === "infix" && pending.operator === ":";
}

function closed(opened: Pending, value: FormulaAstNode): FormulaAstNode {
  return opened.kind === "call"
    ? { kind: "call", name: opened.name, args: [...opened.args, value] }
    : { kind: "group", value };
}
