// Operators. Both sides are always evaluated. Whether a side is a Variant matters in two
// places only, so it is asked there: results too large for their kind, and texts beside
// numbers.

import type {
  BinaryNode,
  BinaryOperator,
  ComparisonOperator,
  Expression,
  UnaryNode,
} from "../../language/syntax-tree";
import { vbaLike } from "../library/like";
import { instanceTarget } from "../objects/vba-instance";
import { type SessionState, tick, type VbaFrame } from "../session-state";
import { compareNumeric, numericBinary, numericUnary } from "../values/arithmetic";
import { numericLiteral } from "../values/conversions";
import { VbaError } from "../values/failures";
import { holds, type VbaFloat } from "../values/numbers";
import { isNumericText } from "../values/ratios";
import { text, truth } from "../values/text";
import {
  isObjectValue,
  isOfficeObject,
  isVbaErrorValue,
  isVbaNull,
  isVbaNumeric,
  VBA_NULL,
  type VbaValue,
} from "../values/vba-value";
import { bounded } from "./kinds";
import { plain, variantArgument } from "./scalar";
import { variantExpression } from "./variant-expression";

/** A plain value that remembers whether it came from a Variant. */
export type Operand = { readonly value: VbaValue; readonly variant: boolean };

export function operand(session: SessionState, node: Expression, frame: VbaFrame): Operand {
  const value = plain(session, node, frame);
  return { value, variant: variantExpression(session, node, frame) };
}

/** Whether each side is a Variant, asked only when it matters. */
type Variants = { readonly left: () => boolean; readonly right: () => boolean };

export function unary(session: SessionState, node: UnaryNode, frame: VbaFrame): VbaValue {
  const { op, value } = node;
  // The lowest amount has no positive counterpart that it could be the negative of.
  if (op === "-" && value.type === "numeric" && value.kind === "currency")
    return numericLiteral(`-${value.raw}`, "currency");
  const promote = () => variantExpression(session, value, frame);
  return numericUnary(op, plain(session, value, frame), { promote });
}

export function binary(session: SessionState, node: BinaryNode, frame: VbaFrame): VbaValue {
  const { op } = node;
  if (op === "is") return isSame(session, node, frame);
  const left = plain(session, node.left, frame);
  const right = plain(session, node.right, frame);
  const quick = floatOperation(op, left, right);
  if (quick !== undefined) return quick;
  return operation(session, frame, op, left, right, {
    left: () => variantExpression(session, node.left, frame),
    right: () => variantExpression(session, node.right, frame),
  });
}

type EverydayKind = "integer" | "long" | "double";

function isEveryday(value: VbaValue): value is VbaFloat & { kind: EverydayKind } {
  if (!isVbaNumeric(value)) return false;
  return value.kind === "long" || value.kind === "integer" || value.kind === "double";
}

/** Everyday numbers, and a result that the wider of their kinds holds. */
function floatOperation(op: BinaryOperator, left: VbaValue, right: VbaValue): VbaValue {
  if (!isEveryday(left) || !isEveryday(right)) return undefined;
  const a = left.value;
  const b = right.value;
  switch (op) {
    case "+":
      return floatOf(left.kind, right.kind, a + b);
    case "-":
      return floatOf(left.kind, right.kind, a - b);
    case "*":
      return floatOf(left.kind, right.kind, a * b);
    case "=":
      return a === b;
    case "<>":
      return a !== b;
    case "<":
      return a < b;
    case ">":
      return a > b;
    case "<=":
      return a <= b;
    case ">=":
      return a >= b;
    default:
      return undefined;
  }
}

function floatOf(one: EverydayKind, other: EverydayKind, value: number): VbaFloat | undefined {
  if (one === "double" || other === "double")
    return Number.isFinite(value) ? { tag: "number", kind: "double", value } : undefined;
  const kind = one === "long" ? one : other;
  return holds(kind, value) ? { tag: "number", kind, value: value + 0 } : undefined;
}

function isSame(session: SessionState, { left, right }: BinaryNode, frame: VbaFrame): boolean {
  const [one, other] = [left, right].map((node) =>
    instanceTarget(variantArgument(session, node, frame)),
  );
  if (!isObjectValue(one) || !isObjectValue(other)) throw new VbaError(424);
  if (isOfficeObject(one) && isOfficeObject(other)) return session.host.same(one, other);
  return one === other;
}

function operation(
  session: SessionState,
  frame: VbaFrame,
  op: Exclude<BinaryOperator, "is">,
  left: VbaValue,
  right: VbaValue,
  variants: Variants,
): VbaValue {
  if (isVbaErrorValue(left) || isVbaErrorValue(right)) {
    if (!isComparison(op) || !isVbaErrorValue(left) || !isVbaErrorValue(right))
      throw new VbaError(13);
    return holdsFor(op, left.code - right.code);
  }
  if (op === "&") return joined(left, right);
  if (isVbaNull(left) || isVbaNull(right))
    return isLogical(op) ? numericBinary(op, left, right) : VBA_NULL;
  if (op === "like") return isLike(session, frame, left, right);
  if (isComparison(op)) {
    const { compareText } = frame.module.definition;
    return holdsFor(op, orderOf(left, right, variants, compareText));
  }
  if (op === "+" && isTextual(left, right)) return joined(left, right);
  return numericBinary(op, left, right, { promote: () => variants.left() || variants.right() });
}

const comparisons = new Set<BinaryOperator>(["=", "<>", "<", ">", "<=", ">="]);
const logical = new Set<BinaryOperator>(["and", "or", "xor", "eqv", "imp"]);

function isComparison(op: BinaryOperator): op is ComparisonOperator {
  return comparisons.has(op);
}

function isLogical(op: BinaryOperator): op is "and" | "or" | "xor" | "eqv" | "imp" {
  return logical.has(op);
}

// --- Texts ----------------------------------------------------------------------

function joined(left: VbaValue, right: VbaValue): VbaValue {
  if (isVbaNull(left) && isVbaNull(right)) return VBA_NULL;
  const shown = (value: VbaValue) => (isVbaNull(value) ? "" : text(value));
  return bounded(shown(left) + shown(right));
}

/** Two texts, or a text and Empty. */
function isTextual(left: VbaValue, right: VbaValue): boolean {
  if (typeof left === "string") return right === undefined || typeof right === "string";
  return left === undefined && typeof right === "string";
}

function isLike(session: SessionState, frame: VbaFrame, left: VbaValue, right: VbaValue): boolean {
  const { compareText } = frame.module.definition;
  return vbaLike(text(left), text(right), { compareText, tick: () => tick(session) });
}

// --- Comparison -----------------------------------------------------------------

/** Select Case compares the value it kept with each of its cases. Null is never equal. */
export function compare(
  session: SessionState,
  frame: VbaFrame,
  op: ComparisonOperator,
  left: Operand,
  right: Operand,
): boolean {
  return truth(
    operation(session, frame, op, left.value, right.value, {
      left: () => left.variant,
      right: () => right.variant,
    }),
  );
}

function holdsFor(op: ComparisonOperator, order: number): boolean {
  switch (op) {
    case "=":
      return order === 0;
    case "<>":
      return order !== 0;
    case "<":
      return order < 0;
    case ">":
      return order > 0;
    case "<=":
      return order <= 0;
    case ">=":
      return order >= 0;
  }
}

function orderOf(
  left: VbaValue,
  right: VbaValue,
  variants: Variants,
  compareText: boolean,
): number {
  if (isTextual(left, right)) return textOrder(text(left), text(right), compareText);
  if (typeof left === "string" && isWordBeside(left, right) && variants.right())
    return variants.left() ? 1 : textOrder(left, text(right), compareText);
  if (typeof right === "string" && isWordBeside(right, left) && variants.left())
    return variants.right() ? -1 : textOrder(text(left), right, compareText);
  return compareNumeric(left, right);
}

/**
 * A text that is no number, and beside it a number, date or Boolean. Out of a Variant, such
 * as a cell, the number compares as a text; where both come out of one, any text is greater.
 */
function isWordBeside(word: string, other: VbaValue): boolean {
  const isNumber = ["number", "boolean"].includes(typeof other) || isVbaNumeric(other);
  return isNumber && !isNumericText(word);
}

/** By their code units. */
function textOrder(left: string, right: string, ignoreCase: boolean): number {
  if (ignoreCase) return textOrder(left.toLowerCase(), right.toLowerCase(), false);
  if (left === right) return 0;
  return left < right ? -1 : 1;
}
