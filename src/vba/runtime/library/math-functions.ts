// Functions of numbers.

import { numericUnary } from "../values/arithmetic";
import { coerceNumeric, decimalRound, numericNumber } from "../values/conversions";
import { VbaError, vbaFailure } from "../values/failures";
import {
  currencyNumber,
  currencyScale,
  decimalNumber,
  doubleNumber,
  type VbaNumericValue,
} from "../values/numbers";
import { roundEven, roundRatio } from "../values/ratios";
import { isVbaNull, isVbaNumeric, VBA_NULL, type VbaValue } from "../values/vba-value";
import type { BuiltinCall, BuiltinTable, ValueFunction } from "./builtin-function";

/** Computes on the float of its argument. */
function ofFloat(compute: (number: number) => number): ValueFunction {
  // The result is a Double, whatever numeric type the argument had.
  return {
    takes: "number",
    compute: ({ values: [value] }) => doubleNumber(compute(numericNumber(value))),
  };
}

/**
 * The bound itself is allowed. Log therefore passes the smallest positive float, which refuses
 * zero and everything below it but lets each positive number through. Error 5 is Invalid procedure
 * call.
 */
function above(least: number, number: number): number {
  if (number < least) throw new VbaError(5);
  return number;
}

export const mathFunctions: BuiltinTable = {
  abs: { takes: "number", compute: ({ values: [value] }) => absolute(value) },
  int: { takes: "number", compute: ({ values: [value] }) => wholePart(value, Math.floor) },
  fix: { takes: "number", compute: ({ values: [value] }) => wholePart(value, Math.trunc) },
  sgn: {
    takes: "number",
    gives: "integer",
    compute: ({ values: [value] }) => Math.sign(numericNumber(value)),
  },
  sqr: ofFloat((number) => Math.sqrt(above(0, number))),
  log: ofFloat((number) => Math.log(above(Number.MIN_VALUE, number))),
  exp: ofFloat(Math.exp),
  sin: ofFloat(Math.sin),
  cos: ofFloat(Math.cos),
  tan: ofFloat(Math.tan),
  atn: ofFloat(Math.atan),
  round: { takes: "expression ? numdecimalplaces", needsArgument: true, compute: rounded },
};

function absolute(value: VbaValue): VbaValue {
  if (isVbaNull(value)) return VBA_NULL;
  // An undefined value counts as an Integer 0.
  if (value === undefined) return coerceNumeric("integer", 0);
  const number = numericNumber(value);
  if (!isVbaNumeric(value)) return Math.abs(number);
  // Going through `numericUnary` keeps the value's numeric type in mind, where a plain `Math.abs`
  // would lose it. A value that isn't negative is returned as it is.
  return number < 0 ? numericUnary("-", value) : value;
}

/**
 * Int passes `Math.floor` and Fix passes `Math.trunc`, which differ only for negative fractions:
 * -1.5 becomes -2 or -1. Typed numbers keep their kind.
 */
function wholePart(value: VbaValue, cut: typeof Math.floor | typeof Math.trunc): VbaValue {
  if (isVbaNull(value)) return VBA_NULL;
  if (value === undefined || typeof value === "boolean") return coerceNumeric("integer", value);
  if (!isVbaNumeric(value)) return cut(numericNumber(value));
  switch (value.kind) {
    case "longlong":
      return value;
    case "currency":
      // Currency and Decimal are cut as big integers, because a float could lose digits of a large
      // amount. The whole part is scaled up again for Currency, while a Decimal is left with no
      // places.
      return currencyNumber(exactPart(value.scaled, currencyScale, cut) * currencyScale);
    case "decimal":
      return decimalNumber(exactPart(value.coefficient, 10n ** BigInt(value.places), cut), 0);
    default:
      return coerceNumeric(value.kind, cut(value.value));
  }
}

/**
 * Division of big integers cuts towards zero, which is already right for Fix. Int needs one less
 * for a negative number with a remainder: -15n over 10n gives -1n, and so -2n, while -20n over 10n
 * stays -2n.
 */
function exactPart(scaled: bigint, scale: bigint, cut: typeof Math.floor): bigint {
  const whole = scaled / scale;
  return cut === Math.floor && scaled < 0n && scaled % scale !== 0n ? whole - 1n : whole;
}

/** Halves go to the even neighbour. Currency and Decimal stay what they are. */
function rounded(call: BuiltinCall): VbaValue {
  const [value] = call.values;
  const places = call.count > 1 ? call.whole(1) : 0;
  if (isVbaNumeric(value) && value.kind === "decimal") {
    // A Decimal allows up to 28 places, the other types at most 10, so it must be handled before
    // the general check.
    if (places < 0 || places > 28) throw new VbaError(5);
    return decimalRound(value, places);
  }
  if (places < 0 || places > 10) throw vbaFailure("Round supports 0-10 decimal places.");
  if (isVbaNumeric(value) && value.kind === "currency") return roundedAmount(value.scaled, places);
  // 0.125 to two places becomes 12.5, then the even 12, then 0.12.
  const scale = 10 ** places;
  return roundEven(numericNumber(value) * scale) / scale;
}

function roundedAmount(scaled: bigint, places: number): VbaNumericValue {
  // Currency is held in ten-thousandths, so two places mean a unit of 100. 1.2350 is held as
  // 12350, which is 123.5 units, rounds to the even 124 and gives 12400, or 1.24. From four places
  // on the unit is 1 and the amount stays unchanged.
  const unit = 10n ** BigInt(Math.max(0, 4 - places));
  return currencyNumber(roundRatio(scaled, unit) * unit);
}
