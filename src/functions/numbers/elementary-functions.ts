// EXP, LOG, SIN and the other elementary functions. Angles are in radians.

import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult } from "../../formula/values/worksheet-values";
import { worksheetNumberArgument } from "../arguments/operands";
import { type ArgumentCount, functionFamily } from "../function-family";

type ElementaryFunction = {
  takes: ArgumentCount;
  compute: (...numbers: number[]) => number;
};

const elementaryFunctions = new Map<string, ElementaryFunction>([
  ["EXP", { takes: 1, compute: Math.exp }],
  ["LN", { takes: 1, compute: (number) => logarithm(number, Math.E) }],
  ["LOG", { takes: [1, 2], compute: (number, base = 10) => logarithm(number, base) }],
  ["LOG10", { takes: 1, compute: (number) => logarithm(number, 10) }],
  ["PI", { takes: 0, compute: () => Math.PI }],
  ["SIN", { takes: 1, compute: Math.sin }],
  ["COS", { takes: 1, compute: Math.cos }],
  ["TAN", { takes: 1, compute: Math.tan }],
  ["RADIANS", { takes: 1, compute: (degrees) => (degrees * Math.PI) / 180 }],
  ["DEGREES", { takes: 1, compute: (radians) => (radians * 180) / Math.PI }],
]);

export const elementaryFunction = functionFamily(elementaryFunctions, ({ compute }, engine, args) =>
  finiteResult(compute(...args.map((argument) => worksheetNumberArgument(engine, argument)))),
);

/** Whole for exact powers of 2 and 10, where a quotient of logarithms often is not. */
function logarithm(number: number, base: number): number {
  if (number <= 0 || base <= 0) failWith("#NUM!");
  if (base === 10) return Math.log10(number);
  if (base === 2) return Math.log2(number);
  return Math.log(number) / Math.log(base);
}
