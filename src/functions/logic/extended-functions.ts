// Functions that take their arguments as whole values: a range is one list, and an
// error in any of its cells is the error of the whole.

import { Refusal } from "../../formula/refusal";
import type { Argument, FormulaValue, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { singleValue } from "../../formula/values/worksheet-values";
import { refuseEachCell } from "../arguments/each-cell";
import { argumentItems, handedValues } from "../arguments/operands";
import { type ArgumentCount, functionFamily } from "../function-family";
import { xLookup, xMatch } from "../lookup/list-lookup";
import { comparator } from "../lookup/value-order";

type ExtendedFunction = {
  takes: ArgumentCount;
  compute: (engine: FunctionEngine, ...args: Argument[]) => FormulaValue;
};

const extendedFunctions = new Map<string, ExtendedFunction>([
  ["ISERROR", { takes: 1, compute: testError((error) => error !== undefined) }],
  ["ISERR", { takes: 1, compute: testError((error) => error !== undefined && error !== "#N/A") }],
  ["ISNA", { takes: 1, compute: testError((error) => error === "#N/A") }],
  ["N", { takes: 1, compute: numberOrZero }],
  ["SWITCH", { takes: [3, 255], compute: chooseByValue }],
  ["XLOOKUP", { takes: [3, 6], compute: xLookup }],
  ["XMATCH", { takes: [2, 4], compute: xMatch }],
]);

export const extendedFunction = functionFamily(extendedFunctions, ({ compute }, engine, args) =>
  compute(engine, ...args),
);

function testError(test: (error: string | undefined) => boolean): ExtendedFunction["compute"] {
  return (engine, argument) => {
    refuseEachCell(engine, argument);
    return test(firstError(engine, argument));
  };
}

/** Of a range, the first error counts. What this formula itself can't calculate ends it. */
function firstError(engine: FunctionEngine, argument: Argument): string | undefined {
  try {
    return argumentItems(engine, argument).find(({ error }) => error)?.error;
  } catch (failure) {
    if (failure instanceof Refusal && failure.isOfOtherCell) return failure.message;
    throw failure;
  }
}

function numberOrZero(engine: FunctionEngine, argument: Argument): number {
  const value = singleValue(engine.evalArg(argument));
  return typeof value === "number" || typeof value === "boolean" ? Number(value) + 0 : 0;
}

/** Cases and results come in pairs; a single argument at the end is what else holds. */
function chooseByValue(
  engine: FunctionEngine,
  argument: Argument,
  ...cases: Argument[]
): FormulaValue {
  const value = singleValue(engine.evalArg(argument));
  const handed = (result: Argument) => handedValues(argumentItems(engine, result));
  for (let at = 0; at + 1 < cases.length; at += 2)
    if (comparator(singleValue(engine.evalArg(cases[at])), value) === 0)
      return handed(cases[at + 1]!);
  return cases.length % 2 === 1 ? handed(cases.at(-1)!) : failWith("#N/A");
}
