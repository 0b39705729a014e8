// ROUND, MOD, POWER and other functions of one or two plain numbers.

import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult } from "../../formula/values/worksheet-values";
import { worksheetNumberArgument } from "../arguments/operands";
import { functionFamily, type FunctionTraits } from "../function-family";
import { round } from "./decimal-rounding";

type MathFunction = FunctionTraits & {
  compute: (...numbers: number[]) => number;
};

const forMacros = { isVolatile: true, isForMacrosAlone: true } as const;

const mathFunctions = new Map<string, MathFunction>([
  ["ROUND", { takes: 2, compute: (number, digits) => round(number, digits, "ROUND") }],
  ["ROUNDUP", { takes: 2, compute: (number, digits) => round(number, digits, "ROUNDUP") }],
  ["ROUNDDOWN", { takes: 2, compute: (number, digits) => round(number, digits, "ROUNDDOWN") }],
  ["TRUNC", { takes: [1, 2], compute: (number, digits = 0) => round(number, digits, "TRUNC") }],
  ["CEILING", { takes: 2, compute: ceiling }],
  ["FLOOR", { takes: 2, compute: floor }],
  ["MOD", { takes: 2, compute: remainder }],
  ["POWER", { takes: 2, compute: power }],
  ["SIGN", { takes: 1, compute: Math.sign }],
  ["ABS", { takes: 1, compute: Math.abs }],
  ["SQRT", { takes: 1, compute: (number) => (number < 0 ? failWith("#NUM!") : Math.sqrt(number)) }],
  ["INT", { takes: 1, compute: Math.floor }],
  ["EVEN", { takes: 1, compute: (number) => awayFromZero(number, 0) }],
  ["ODD", { takes: 1, compute: (number) => awayFromZero(number, 1) }],
  ["RAND", { takes: 0, compute: Math.random, ...forMacros }],
  ["RANDBETWEEN", { takes: 2, compute: randomBetween, ...forMacros }],
]);

export const worksheetMathFunction = functionFamily(mathFunctions, ({ compute }, engine, args) =>
  normal(compute(...args.map((argument) => worksheetNumberArgument(engine, argument)))),
);

const smallestNormal = 2 ** -1022; // below it numbers lose digits

function normal(result: number): number {
  return Math.abs(result) < smallestNormal ? 0 : finiteResult(result);
}

function ceiling(number: number, significance: number): number {
  if (number === 0 || significance === 0) return 0;
  return Math.ceil(multiples(number, significance)) * significance;
}

function floor(number: number, significance: number): number {
  if (number === 0) return 0;
  if (significance === 0) failWith("#DIV/0!");
  return Math.floor(multiples(number, significance)) * significance;
}

function multiples(number: number, significance: number): number {
  if (number > 0 && significance < 0) failWith("#NUM!");
  return Number((number / significance).toPrecision(15)); // 0.3 is three times 0.1
}

/** Takes the sign of the divisor, where JavaScript's % takes the number's. */
function remainder(number: number, divisor: number): number {
  if (divisor === 0) failWith("#DIV/0!");
  const rest = number % divisor;
  return rest === 0 || rest < 0 === divisor < 0 ? rest : rest + divisor;
}

function power(number: number, exponent: number): number {
  if (number === 0 && exponent < 0) failWith("#DIV/0!");
  if (number === 0 && exponent === 0) failWith("#NUM!");
  if (number < 0 && !Number.isInteger(exponent)) failWith("#NUM!");
  return number ** exponent;
}

function randomBetween(lowest: number, highest: number): number {
  const [low, high] = [Math.ceil(lowest), Math.floor(highest)];
  return low > high ? failWith("#NUM!") : Math.floor(Math.random() * (high - low + 1)) + low;
}

/** The next whole number that leaves this remainder when halved. */
function awayFromZero(number: number, parity: 0 | 1): number {
  const whole = Math.ceil(Math.abs(number));
  const result = whole % 2 === parity ? whole : whole + 1;
  return number < 0 ? -result : result;
}
