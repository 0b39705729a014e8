// IF and the other functions that decide. A value that is not chosen is never
// calculated; AND and OR look at all of theirs.

import type { Argument, FormulaValue, FunctionEngine, OperandResult } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber } from "../../formula/values/worksheet-values";
import { isLogicalText, logical } from "../arguments/logical";
import {
  argumentItems,
  handedValue,
  worksheetOperandItems,
  worksheetScalarOperand,
  worksheetScalarValue,
} from "../arguments/operands";
import { functionFamily, type FunctionTraits } from "../function-family";

type LogicalFunction = FunctionTraits & {
  compute: (engine: FunctionEngine, ...args: Argument[]) => FormulaValue;
};

const logicalFunctions = new Map<string, LogicalFunction>([
  ["AND", { takes: [1, 255], compute: (...args) => !logicals("AND", ...args).includes(false) }],
  ["OR", { takes: [1, 255], compute: (...args) => logicals("OR", ...args).includes(true) }],
  ["NOT", { takes: 1, compute: (engine, argument) => !isTrue(engine, argument) }],
  ["IF", { takes: [2, 3], compute: chooseByCondition }],
  ["IFS", { takes: [2, 254], compute: chooseByConditions }],
  ["IFERROR", { takes: 2, compute: unlessError }],
  ["IFNA", { takes: 2, compute: unlessNotAvailable }],
  ["CHOOSE", { takes: [2, 255], compute: chooseByIndex }],
  ["XOR", { takes: [1, 255], compute: isOddlyTrue, isForMacrosAlone: true }],
  ["IFBLANK", { takes: [1, 2], compute: unlessBlank, isForMacrosAlone: true }],
]);

export const worksheetLogicalFunction = functionFamily(
  logicalFunctions,
  ({ compute }, engine, args) => compute(engine, ...args),
);

function isTrue(engine: FunctionEngine, argument: Argument): boolean {
  return logical(worksheetScalarOperand(engine, argument));
}

/** Every item, because an error anywhere is the result. */
function logicals(caller: string, engine: FunctionEngine, ...args: Argument[]): boolean[] {
  const found: boolean[] = [];
  for (const argument of args) {
    const items = testsAllForErrors(argument, caller) ? argumentItems : worksheetOperandItems;
    for (const item of items(engine, argument)) {
      engine.calculationBudget.charge();
      if (!isPassedOver(item)) found.push(logical(item));
    }
  }
  return found.length > 0 ? found : failWith("#VALUE!");
}

function isOddlyTrue(engine: FunctionEngine, ...args: Argument[]): boolean {
  return logicals("XOR", engine, ...args).filter(Boolean).length % 2 === 1;
}

/**
 * Of a whole range, ISERROR and its like tell whether any cell has an error. That is what OR
 * makes of the answers for each cell, and AND of their opposites.
 */
function testsAllForErrors(node: Argument, caller: string): boolean {
  const isNegated = node.kind === "call" && node.name === "NOT";
  const test = caller === "OR" ? node : caller === "AND" && isNegated ? node.args[0] : undefined;
  return test?.kind === "call" && ["ISERROR", "ISERR", "ISNA"].includes(test.name);
}

/** Blank cells and texts, except for "TRUE" and "FALSE" in the formula itself. */
function isPassedOver({ value, blank, reference }: OperandResult): boolean {
  if (blank) return reference;
  return typeof value === "string" && (reference || !isLogicalText(value));
}

function handedArgument(engine: FunctionEngine, argument: Argument): FormulaValue {
  return handedValue(worksheetScalarOperand(engine, argument));
}

function chooseByCondition(
  engine: FunctionEngine,
  condition: Argument,
  whenTrue: Argument,
  whenFalse?: Argument,
): FormulaValue {
  const chosen = isTrue(engine, condition) ? whenTrue : whenFalse;
  return chosen === undefined ? false : handedArgument(engine, chosen);
}

function chooseByConditions(engine: FunctionEngine, ...pairs: Argument[]): FormulaValue {
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  for (let at = 0; at < pairs.length; at += 2)
    if (isTrue(engine, pairs[at]!)) return handedArgument(engine, pairs[at + 1]!);
  return failWith("#N/A");
}

function unlessError(engine: FunctionEngine, argument: Argument, instead: Argument): FormulaValue {
  const item = worksheetScalarOperand(engine, argument);
  return item.error ? handedArgument(engine, instead) : handedValue(item);
}

function unlessNotAvailable(
  engine: FunctionEngine,
  argument: Argument,
  instead: Argument,
): FormulaValue {
  const item = worksheetScalarOperand(engine, argument);
  return item.error === "#N/A" ? handedArgument(engine, instead) : handedValue(item);
}

function unlessBlank(engine: FunctionEngine, argument: Argument, instead?: Argument): FormulaValue {
  const value = engine.evalArg(argument);
  return value === "" ? engine.evalArg(instead) : value;
}

function chooseByIndex(engine: FunctionEngine, ...args: Argument[]): FormulaValue {
  const index = Math.trunc(plainNumber(worksheetScalarValue(engine, args[0]!)));
  const chosen = index >= 1 ? args[index] : undefined;
  return chosen === undefined ? failWith("#VALUE!") : handedArgument(engine, chosen);
}
