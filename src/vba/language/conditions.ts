// Works out the expressions of conditional compilation. They know constants and
// operators alone, and compare texts without regard to capital letters.

import { vbaLike } from "../runtime/library/like";
import { compareStrings } from "../runtime/library/search-text";
import {
  compareNumeric,
  numericBinary,
  type NumericOperator,
  numericUnary,
} from "../runtime/values/arithmetic";
import { numericLiteral } from "../runtime/values/conversions";
import { coerceDate } from "../runtime/values/dates";
import { numericText } from "../runtime/values/number-text";
import { isVbaNumeric, type VbaValue } from "../runtime/values/vba-value";
import { refuse } from "./conditional";
import { operatorPriorities } from "./expressions";
import type { VbaToken } from "./tokens";

export type ConditionValue = VbaValue;

/** Shared by all expressions of a module. */
export type EvaluationBudget = { steps: number };

/**
 * Holds for a single expression, whereas the steps below add up over the whole module.
 */
const mostTokens = 2_048;
const mostSteps = 100_000;
/**
 * Parentheses, signs, Not and right-hand operands each recurse one level; the limit keeps that
 * recursion from exhausting the stack.
 */
const deepestNesting = 64;
const longestText = 100_000;

/**
 * Reads and evaluates in one pass by operator priority, without building a tree. The position only
 * moves forward, so each expression needs a reader of its own.
 */
export class ConditionReader {
  private position = 0;
  private depth = 0;

  constructor(
    private readonly tokens: readonly VbaToken[],
    private readonly constants: ReadonlyMap<string, ConditionValue>,
    private readonly line: number,
    private readonly budget: EvaluationBudget,
    /** Names that nothing defines are Empty. */
    private readonly allowsUnknown = false,
  ) {}

  /**
   * After the expression only closing tokens may remain: "1 2" stops behind the 1 and is refused
   * for the leftover 2. A colon right behind the expression is refused as well.
   */
  value(): ConditionValue {
    if (this.tokens.length > mostTokens) refuse(this.line, "Expression is too large");
    const value = this.expression(0);
    const rest = this.tokens.slice(this.position);
    if (rest[0]?.colon || rest.some(({ t }) => t !== "end" && t !== "eof"))
      refuse(this.line, "Only constants and operators are allowed");
    return value;
  }

  /**
   * Past the end the last token is given again, so reading on meets a closing token instead of
   * undefined.
   */
  private get current(): VbaToken {
    return this.tokens[this.position] ?? this.tokens.at(-1)!;
  }

  /**
   * Takes in operators whose priority is at least the minimum. The right side of a minus is read
   * with a minimum one higher, so in 8 - 4 - 2 the inner call returns 4, the loop makes 4 of it,
   * and the second minus gives 2.
   */
  private expression(minimum: number): ConditionValue {
    this.step();
    if (++this.depth > deepestNesting) refuse(this.line, "Expression complexity limit reached");
    let value = this.primary();
    for (;;) {
      const { t, v } = this.current;
      const priority = t === "op" || t === "name" ? operatorPriorities.get(v) : undefined;
      // Is ends the expression here and then counts as a leftover, which the caller refuses.
      if (priority === undefined || priority < minimum || v === "is") break;
      this.position++;
      const right = this.expression(v === "^" ? priority : priority + 1);
      value = this.combined(String(v), value, right);
    }
    this.depth--;
    return value;
  }

  /**
   * The count lives in the shared budget, so many small expressions use it up just as one large
   * one does.
   */
  private step(): void {
    if (++this.budget.steps > mostSteps) refuse(this.line, "Expression complexity limit reached");
  }

  private primary(): ConditionValue {
    const { t, v, raw, kind } = this.current;
    // Moves on before looking at the kind, so the recursive calls below start at the operand.
    this.position++;
    if (t === "number") return numericLiteral(raw!, kind);
    if (t === "string") return v;
    if (t === "date") return coerceDate(String(v));
    if (t === "name")
      return v === "not"
        ? numericUnary("not", this.expression(5), { promote: true })
        : this.named(String(v));
    if (v === "-" || v === "+") return numericUnary(v, this.expression(13), { promote: true });
    if (v !== "(") return refuse(this.line, "Expected a constant expression");
    const inner = this.expression(0);
    if (this.current.t !== "op" || this.current.v !== ")") refuse(this.line, "Expected )");
    this.position++;
    return inner;
  }

  private named(name: string): ConditionValue {
    if (name === "true" || name === "false") return name === "true";
    if (name === "empty") return undefined;
    // Asks has and not get, because a constant may be defined with the value Empty, which is
    // undefined here.
    if (this.constants.has(name) || this.allowsUnknown) return this.constants.get(name);
    return refuse(this.line, "Undefined compiler constant ", name);
  }

  /**
   * Two texts are joined by + and compared as texts, but a text beside a number goes to the
   * numeric functions: "1" + "2" gives "12", while "1" + 2 is arithmetic.
   */
  private combined(op: string, left: ConditionValue, right: ConditionValue): ConditionValue {
    const areTexts = typeof left === "string" && typeof right === "string";
    if (op === "&" || (op === "+" && areTexts)) {
      const joined = asText(left) + asText(right);
      // Checked at every join, since a repeated #Const A = A & A would double the text each time.
      if (joined.length > longestText) refuse(this.line, "Compiler text is too large");
      return joined;
    }
    // Each tick of the pattern matcher costs a step, so a slow pattern runs into the module's
    // budget.
    if (op === "like")
      return vbaLike(asText(left), asText(right), { compareText: true, tick: () => this.step() });
    const order = orders.get(op);
    if (!order) return numericBinary(op as NumericOperator, left, right, { promote: true });
    if (!areTexts) return order(compareNumeric(left, right));
    const [one, other] = compareStrings(left, right, 1);
    // Gives the negative, zero or positive number that the functions in orders test.
    return order(one === other ? 0 : one < other ? -1 : 1);
  }
}

/**
 * Also decides which operators are comparisons; one that is missing here goes to numericBinary.
 */
const orders = new Map<string, (order: number) => boolean>([
  ["=", (order) => order === 0],
  ["<>", (order) => order !== 0],
  ["<", (order) => order < 0],
  [">", (order) => order > 0],
  ["<=", (order) => order <= 0],
  [">=", (order) => order >= 0],
]);

/**
 * Empty joins as no text, and truth values as the words True and False, so True & 1 gives "True1".
 */
function asText(value: ConditionValue): string {
  if (value === undefined) return "";
  if (typeof value === "boolean") return value ? "True" : "False";
  return isVbaNumeric(value) ? numericText(value) : String(value);
}
