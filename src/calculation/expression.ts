// Evaluates the text of an expression in one pass: every operand is calculated as
// soon as it is read, and whatever needs the workbook is asked of the caller. It
// keeps its own stack, so that no text, however deeply nested, exhausts the program's.

import { quotedEnd, sheetQualifier, skipSpace, wordEnd } from "../formula/formula-scanner";
import {
  errorLiteral,
  numberLiteral,
  operatorAt,
  operatorBindings,
} from "../formula/formula-tokens";
import { gridCellReference, identifierSource, isSameName } from "../formula/identifiers";
import { structuredReference } from "../formula/table-references";
import type {
  BinaryOperator,
  ComparisonSign,
  FormulaValue,
  StructuredReference,
} from "../formula/types";
import { added } from "../formula/values/sums";
import { failWith } from "../formula/values/worksheet-errors";
import {
  longestWorksheetText,
  plainNumber,
  worksheetText,
} from "../formula/values/worksheet-values";
import { closingParenthesis } from "./call-arguments";
import { compareOperands, type ComparisonOperand } from "./comparison";
import { worksheetNumberLiteral } from "./number-literal";

/** What an expression asks of the workbook. Addresses are upper-case and without "$". */
export type ExpressionContext = {
  cell(address: string, sheet?: string): FormulaValue;
  range(first: string, last: string, sheet?: string): FormulaValue;
  /** The name is upper-case; the arguments are the text between the parentheses. */
  call(name: string, args: string): FormulaValue;
  named?(name: string, sheet?: string): FormulaValue;
  structured?(reference: StructuredReference): FormulaValue;
  /** Tells whether an operand, given as text and value, is a blank cell. */
  comparisonOperand?(source: string, value: FormulaValue): ComparisonOperand;
};

const longestExpression = 16_384;

/** What holds for the pieces of a formula in a calculation, and not for a text on its own. */
type ExpressionRules = {
  anyLength?: boolean; // a piece that was printed is longer than what was written
  repeatedSheets?: boolean; // Sales!A1:Sales!B2 is Sales!A1:B2
};

/**
 * The value of an expression, given without "=". Fails with a worksheet error, or
 * with a plain message where the text is no expression.
 */
export function zezavavExpression(
  text: string,
  context: ExpressionContext,
  rules: ExpressionRules = {},
): FormulaValue {
  if (text.length > longestExpression && !rules.anyLength) throw new Error("Formula is too long");
  const value = new ExpressionReader(text, context, rules).value();
  return typeof value === "number" && !Number.isFinite(value) ? failWith("#NUM!") : value;
}

/** What has been read and still waits for its right side or its end. */
type Pending =
  | { kind: "group"; outer: Chain }
  | { kind: "sign"; isNegative: boolean }
  | {
      kind: "infix";
      operator: BinaryOperator;
      binding: number;
      left: FormulaValue;
      leftEnd: number; // of the text of the left operand
      rightStart: number;
    };

/** The comparisons that stand beside each other at one level of parentheses. */
type Chain = { start: number; hasCompared: boolean };

const word = /\$?[\p{L}_\\][\p{L}\p{N}_.$]*/uy;
const cell = /\$?[A-Za-z]{1,3}\$?[0-9]{1,7}(?![\p{L}\p{N}_.\\])/uy;
const name = new RegExp(identifierSource, "uy");

class ExpressionReader {
  readonly #text: string;
  readonly #context: ExpressionContext;
  readonly #rules: ExpressionRules;
  readonly #pending: Pending[] = [];
  #chain: Chain = { start: 0, hasCompared: false };
  #at = 0;

  constructor(text: string, context: ExpressionContext, rules: ExpressionRules) {
    this.#text = text;
    this.#context = context;
    this.#rules = rules;
  }

  value(): FormulaValue {
    for (;;) {
      this.#openBeforeOperand();
      const value = this.#continueAfter(this.#operand());
      if (value !== undefined) return value;
    }
  }

  /** Reads the parentheses and signs before an operand. */
  #openBeforeOperand(): void {
    for (;;) {
      this.#skipSpace();
      const character = this.#text[this.#at];
      if (character === "(") {
        this.#pending.push({ kind: "group", outer: this.#chain });
        this.#chain = { start: this.#at + 1, hasCompared: false };
      } else if (character === "+" || character === "-")
        this.#pending.push({ kind: "sign", isNegative: character === "-" });
      else return;
      this.#at++;
    }
  }

  /** Reads on after an operand, up to where the next one is due. Gives the value at the end. */
  #continueAfter(operand: FormulaValue): FormulaValue | undefined {
    const text = this.#text;
    let value = operand;
    for (;;) {
      const end = this.#at;
      this.#skipSpace();
      if (text[this.#at] === "%") {
        this.#at++;
        value = plainNumber(value) / 100 + 0;
        continue;
      }
      const operator = operatorAt(text, this.#at);
      const binding = operator === undefined ? 0 : operatorBindings.get(operator)!;
      value = this.#combine(value, binding, end);
      if (operator !== undefined) {
        this.#at += operator.length;
        this.#pending.push({
          kind: "infix",
          operator,
          binding,
          left: value,
          leftEnd: end,
          rightStart: this.#at,
        });
        return undefined;
      }

      const group = this.#pending.pop();
      if (group?.kind !== "group") {
        if (this.#at === text.length) return value;
        throw new Error("Unexpected formula text");
      }
      if (text[this.#at] !== ")") throw new Error("Missing parenthesis");
      this.#at++;
      this.#chain = group.outer;
    }
  }

  /** Calculates the operations on the left that bind at least this tightly. */
  #combine(operand: FormulaValue, binding: number, end: number): FormulaValue {
    let value = operand;
    for (;;) {
      const top = this.#pending.at(-1);
      if (top?.kind === "sign") {
        if (top.isNegative) value = 0 - plainNumber(value);
      } else if (top?.kind === "infix" && top.binding >= binding) {
        value =
          top.binding === 1
            ? this.#compare(top, value, end)
            : calculate(top.operator, top.left, value);
      } else return value;
      this.#pending.pop();
    }
  }

  #compare(
    { operator, left, leftEnd, rightStart }: Extract<Pending, { kind: "infix" }>,
    right: FormulaValue,
    end: number,
  ): boolean {
    const describe = (start: number, end: number, value: FormulaValue) =>
      this.#context.comparisonOperand?.(this.#text.slice(start, end), value) ?? { value };
    // After the first comparison of a chain, the left side is its result.
    const first = this.#chain.hasCompared
      ? { value: left }
      : describe(this.#chain.start, leftEnd, left);
    this.#chain.hasCompared = true;
    return compareOperands(operator as ComparisonSign, first, describe(rightStart, end, right));
  }

  #operand(): FormulaValue {
    const text = this.#text;
    const start = this.#at;
    const character = text[start] ?? "";
    if (character === '"') {
      const end = quotedEnd(text, start);
      if (end === undefined) throw new Error("Unclosed string");
      this.#at = end;
      return text.slice(start + 1, end - 1).replaceAll('""', '"');
    }
    if ((character >= "0" && character <= "9") || character === ".") {
      const digits = this.#take(numberLiteral);
      return digits === undefined ? this.#noValue() : worksheetNumberLiteral(digits);
    }
    this.#throwErrorLiteral();

    const wordStop = wordEnd(text, start);
    if (text[wordStop] === "[") {
      const reference = structuredReference(text, start);
      if (reference) {
        this.#at += reference.length;
        return this.#context.structured?.(reference) ?? failWith("#NAME?");
      }
    }
    const qualifier =
      character === "'" || text[wordStop] === "!" ? sheetQualifier(text, start) : undefined;
    if (qualifier?.sheet) {
      this.#at = qualifier.end;
      return this.#qualified(qualifier.sheet);
    }
    return this.#word();
  }

  #qualified(sheet: string): FormulaValue {
    this.#throwErrorLiteral();
    const start = this.#at;
    const found = gridCellReference(this.#take(cell) ?? "");
    if (found && this.#text[this.#at] !== "(") return this.#cellOrRange(found.address, sheet);
    this.#at = start;
    return this.#name(this.#take(name) ?? this.#noValue(), sheet);
  }

  #word(): FormulaValue {
    const written = this.#take(word) ?? this.#noValue();
    const parenthesis = skipSpace(this.#text, this.#at);
    if (this.#text[parenthesis] === "(") {
      const end = closingParenthesis(this.#text, parenthesis + 1);
      if (end === undefined) throw new Error("Unclosed function");
      this.#at = end + 1;
      const called = written.replaceAll("$", "").toUpperCase();
      return this.#context.call(called, this.#text.slice(parenthesis + 1, end));
    }
    const found = gridCellReference(written);
    if (found) return this.#cellOrRange(found.address);
    if (written.includes("$")) return failWith("#REF!");
    const upper = written.toUpperCase();
    return upper === "TRUE" || upper === "FALSE" ? upper === "TRUE" : this.#name(written);
  }

  #name(written: string, sheet?: string): FormulaValue {
    return this.#context.named ? this.#context.named(written, sheet) : failWith("#NAME?");
  }

  #cellOrRange(first: string, sheet?: string): FormulaValue {
    const colon = skipSpace(this.#text, this.#at);
    if (this.#text[colon] !== ":") return this.#context.cell(first, sheet);
    this.#at = skipSpace(this.#text, colon + 1);
    const repeated =
      this.#rules.repeatedSheets && sheet ? sheetQualifier(this.#text, this.#at) : undefined;
    if (repeated && isSameName(repeated.sheet, sheet!)) this.#at = repeated.end;
    const last = gridCellReference(this.#take(cell) ?? "") ?? failWith("#REF!");
    return this.#context.range(first, last.address, sheet);
  }

  #throwErrorLiteral(): void {
    if (this.#text[this.#at] !== "#") return;
    const error = this.#take(errorLiteral);
    if (error) failWith(error as Parameters<typeof failWith>[0]);
  }

  #noValue(): never {
    throw new Error("Expected a value");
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
}

function calculate(operator: BinaryOperator, left: FormulaValue, right: FormulaValue) {
  return operator === "&" ? joined(left, right) : arithmetic(operator, left, right) + 0;
}

function arithmetic(operator: BinaryOperator, left: FormulaValue, right: FormulaValue): number {
  switch (operator) {
    case "+":
      return added(plainNumber(left), plainNumber(right));
    case "-":
      return added(plainNumber(left), -plainNumber(right));
    case "*":
      return plainNumber(left) * plainNumber(right);
    case "/":
      return quotient(left, plainNumber(right));
    case "^":
      return plainNumber(left) ** plainNumber(right);
  }
  return failWith("#VALUE!");
}

function quotient(dividend: FormulaValue, divisor: number): number {
  return divisor === 0 ? failWith("#DIV/0!") : plainNumber(dividend) / divisor;
}

function joined(left: FormulaValue, right: FormulaValue): string {
  const end = worksheetText(right);
  const text = worksheetText(left) + end;
  return text.length > longestWorksheetText ? failWith("#VALUE!") : text;
}
