// The operators of macros on numbers. Which kind of number comes out depends on the
// kinds that go in; a result that its kind can't hold is an overflow, unless one of
// the operands is a Variant: then it widens.

import { VbaError } from "../../../functions/vba-errors";
import { coerceNumeric, decimalFromRatio, numericNumber } from "./conversions";
import {
  currencyNumber,
  currencyScale,
  decimalNumber,
  doubleNumber,
  type FloatKind,
  holds,
  longLongNumber,
  longNumber,
  type NumericKind,
  overflow,
  type VbaNumericValue,
  wholeNumber,
} from "./numbers";
import { numericRatio, roundRatio } from "./ratios";
import { isVbaNull, isVbaNumeric, VBA_NULL, type VbaNull, type VbaValue } from "./vba-value";

type ArithmeticOperator = "+" | "-" | "*" | "/" | "^";
type WholeOperator = "\\" | "mod" | "and" | "or" | "xor" | "eqv" | "imp";
export type NumericOperator = ArithmeticOperator | WholeOperator;

/** Whether a result too large for its kind takes a wider one; asked only for such a result. */
type Promotion = { promote?: boolean | (() => boolean) };

export function numericBinary(
  operator: NumericOperator,
  left: VbaValue,
  right: VbaValue,
  { promote = false }: Promotion = {},
): VbaNumericValue | boolean | VbaNull {
  if (isVbaNull(left) || isVbaNull(right)) return withNull(operator, left, right);
  switch (operator) {
    case "+":
    case "-":
    case "*":
    case "/":
    case "^":
      return arithmetic(operator, left, right, promote);
    default:
      return wholeOperation(operator, left, right);
  }
}

/** Some logical operators know their answer from one side alone. */
function withNull(operator: NumericOperator, left: VbaValue, right: VbaValue) {
  if (isVbaNull(left) && isVbaNull(right)) return VBA_NULL;
  const known = isVbaNull(left) ? right : left;
  const answer = (whole: number) => (typeof known === "boolean" ? whole !== 0 : longNumber(whole));
  const reads = (whole: number) => numericNumber(known) === whole;
  if (operator === "and" && reads(0)) return answer(0);
  if (operator === "or" && reads(-1)) return answer(-1);
  if (operator === "imp" && reads(isVbaNull(left) ? -1 : 0)) return answer(-1);
  return VBA_NULL;
}

// --- Whole numbers and logic ----------------------------------------------------

function wholeOperation(operator: WholeOperator, left: VbaValue, right: VbaValue) {
  if (numericKind(left) === "longlong" || numericKind(right) === "longlong") {
    const [a, b] = [left, right].map((side) => roundRatio(...numericRatio(longLong(side))));
    return longLongNumber(longLongOperation(operator, a!, b!));
  }
  const a = coerceNumeric("long", left).value;
  const b = coerceNumeric("long", right).value;
  const result = longOperation(operator, a, b);
  const logical = typeof left === "boolean" && typeof right === "boolean";
  return logical && operator !== "\\" && operator !== "mod" ? result !== 0 : longNumber(result);
}

const longLong = (value: VbaValue) => coerceNumeric("longlong", value);

function longOperation(operator: WholeOperator, a: number, b: number): number {
  switch (operator) {
    case "\\":
      return b === 0 ? divisionByZero() : Math.trunc(a / b);
    case "mod":
      return b === 0 ? divisionByZero() : a % b;
    case "and":
      return a & b;
    case "or":
      return a | b;
    case "xor":
      return a ^ b;
    case "eqv":
      return ~(a ^ b);
    case "imp":
      return ~a | b;
  }
}

function longLongOperation(operator: WholeOperator, a: bigint, b: bigint): bigint {
  switch (operator) {
    case "\\":
      return b === 0n ? divisionByZero() : a / b;
    case "mod":
      return b === 0n ? divisionByZero() : a % b;
    case "and":
      return a & b;
    case "or":
      return a | b;
    case "xor":
      return a ^ b;
    case "eqv":
      return ~(a ^ b);
    case "imp":
      return ~a | b;
  }
}

function divisionByZero(): never {
  throw new VbaError(11);
}

// --- Arithmetic -----------------------------------------------------------------

/** The kind a value calculates as. Texts and the floats of cells are Doubles. */
function numericKind(value: VbaValue): NumericKind {
  if (isVbaNumeric(value)) return value.kind;
  return value === undefined || typeof value === "boolean" ? "integer" : "double";
}

function arithmetic(
  operator: ArithmeticOperator,
  left: VbaValue,
  right: VbaValue,
  promote: Promotion["promote"],
): VbaNumericValue {
  const kind = resultKind(operator, numericKind(left), numericKind(right));
  if (kind === "decimal") return decimalResult(operator, left, right);
  if (kind === "currency") return currencyResult(operator, left, right);
  if (kind === "longlong") return longLongResult(operator, left, right);
  const result = floatResult(operator, numericNumber(left), numericNumber(right));
  return checkedResult(kind, result, promote);
}

function resultKind(operator: ArithmeticOperator, a: NumericKind, b: NumericKind): NumericKind {
  if (a === b && operator !== "/" && operator !== "^" && a !== "date") return a;
  const either = (...kinds: NumericKind[]) => kinds.includes(a) || kinds.includes(b);
  if (operator === "^") return "double";
  if (either("decimal")) {
    const leavesDecimal =
      operator === "/" ? either("double", "currency", "date") : operator === "*" && either("date");
    return leavesDecimal ? "double" : "decimal";
  }
  if (operator === "/")
    return either("single") && !either("double", "currency", "date", "long", "longlong")
      ? "single"
      : "double";
  if (either("date")) return operator === "*" || (operator === "-" && a === b) ? "double" : "date";
  if (either("currency"))
    return operator === "*" && either("single", "double") ? "double" : "currency";
  if (either("double")) return "double";
  if (either("single")) return either("long", "longlong") ? "double" : "single";
  if (either("longlong")) return "longlong";
  return either("long") ? "long" : "integer";
}

function floatResult(operator: ArithmeticOperator, a: number, b: number): number {
  switch (operator) {
    case "+":
      return a + b;
    case "-":
      return a - b;
    case "*":
      return a * b;
    case "/":
      return b === 0 ? divisionByZero() : a / b;
    case "^":
      return a ** b;
  }
}

function checkedResult(
  kind: FloatKind,
  result: number,
  promote: Promotion["promote"],
): VbaNumericValue {
  if (kind === "double") return doubleNumber(result);
  if (!Number.isFinite(result)) overflow();
  try {
    return coerceNumeric(kind, result);
  } catch (error) {
    const mayWiden = typeof promote === "function" ? promote() : promote;
    if (mayWiden && error instanceof VbaError && error.number === 6) return widened(kind, result);
    throw error;
  }
}

function widened(kind: FloatKind, result: number): VbaNumericValue {
  if (kind !== "date" && Number.isInteger(result))
    for (const wider of ["integer", "long"] as const)
      if (holds(wider, result)) return wholeNumber(wider, result);
  return doubleNumber(result);
}

function decimalResult(operator: ArithmeticOperator, left: VbaValue, right: VbaValue) {
  const [a, scaleA] = numericRatio(coerceNumeric("decimal", left));
  const [b, scaleB] = numericRatio(coerceNumeric("decimal", right));
  switch (operator) {
    case "+":
      return decimalFromRatio(a * scaleB + b * scaleA, scaleA * scaleB);
    case "-":
      return decimalFromRatio(a * scaleB - b * scaleA, scaleA * scaleB);
    case "*":
      return decimalFromRatio(a * b, scaleA * scaleB);
    default:
      return decimalFromRatio(a * scaleB, scaleA * b);
  }
}

function currencyResult(operator: ArithmeticOperator, left: VbaValue, right: VbaValue) {
  const [a, b] = [scaledAmount(left), scaledAmount(right)];
  if (operator === "*") return currencyNumber(roundRatio(a * b, currencyScale));
  return currencyNumber(operator === "+" ? a + b : a - b);
}

function scaledAmount(value: VbaValue): bigint {
  return numericRatio(coerceNumeric("currency", value))[0];
}

function longLongResult(operator: ArithmeticOperator, left: VbaValue, right: VbaValue) {
  const [a] = numericRatio(longLong(left));
  const [b] = numericRatio(longLong(right));
  if (operator === "*") return longLongNumber(a * b);
  return longLongNumber(operator === "+" ? a + b : a - b);
}

// --- One operand ----------------------------------------------------------------

export function numericUnary(
  operator: "-" | "+" | "not",
  value: VbaValue,
  { promote = false }: Promotion = {},
): VbaNumericValue | boolean | VbaNull {
  if (isVbaNull(value)) return VBA_NULL;
  if (operator === "not") return complement(value);
  const kind = numericKind(value);
  return operator === "+" ? coerceNumeric(kind, value) : negated(kind, value, promote);
}

function complement(value: VbaValue): VbaNumericValue | boolean {
  if (typeof value === "boolean") return !value;
  if (numericKind(value) === "longlong") return longLongNumber(~numericRatio(value)[0]);
  return longNumber(~coerceNumeric("long", value).value);
}

function negated(
  kind: NumericKind,
  value: VbaValue,
  promote: Promotion["promote"],
): VbaNumericValue {
  if (isVbaNumeric(value)) {
    if (value.kind === "decimal") return decimalNumber(-value.coefficient, value.places);
    if (value.kind === "currency") return currencyNumber(-value.scaled);
    if (value.kind === "longlong") return longLongNumber(-value.integer);
  }
  const result = kind === "byte" ? "integer" : (kind as FloatKind);
  return checkedResult(result, -numericNumber(value), promote);
}

// --- Comparison -----------------------------------------------------------------

/** Below zero, zero or above zero, as the first is less than, equal to or above the other. */
export function compareNumeric(left: VbaValue, right: VbaValue): -1 | 0 | 1 {
  if (isFloat(left) && isFloat(right)) return order(numericNumber(left), numericNumber(right));
  if (numericKind(left) === "decimal" || numericKind(right) === "decimal")
    return compareExactly(coerceNumeric("decimal", left), coerceNumeric("decimal", right));
  if (numericKind(left) === "currency") return compareExactly(left, asCurrency(right));
  if (numericKind(right) === "currency") return compareExactly(asCurrency(left), right);
  if ((isFloat(left) && typeof right === "string") || (isFloat(right) && typeof left === "string"))
    return order(numericNumber(left), numericNumber(right));
  return compareExactly(left, right);
}

const largestAmount = 922_337_203_685_477;

/** Prices are decimals, which floats only come near to: beside money they are money. */
function asCurrency(value: VbaValue): VbaValue {
  const fits = isFloat(value) && Math.abs(numericNumber(value)) < largestAmount;
  return fits ? coerceNumeric("currency", value) : value;
}

function compareExactly(left: VbaValue, right: VbaValue): -1 | 0 | 1 {
  const [a, scaleA] = numericRatio(left);
  const [b, scaleB] = numericRatio(right);
  return order(a * scaleB, b * scaleA);
}

function order<Number extends number | bigint>(a: Number, b: Number): -1 | 0 | 1 {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** Whether the value is kept as a float. */
function isFloat(value: VbaValue): boolean {
  return typeof value === "number" || (isVbaNumeric(value) && "value" in value);
}
