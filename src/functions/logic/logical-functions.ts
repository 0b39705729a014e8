// IF and the other functions that decide. A value that is not chosen is never
// calculated; AND and OR look at all of theirs.

import { argumentTree } from "../../formula/formula-tree";
import type { FormulaValue, FunctionEngine, OperandResult } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber } from "../../formula/values/worksheet-values";
import { refuseEachCell } from "../arguments/each-cell";
import { isLogicalText, logical } from "../arguments/logical";
import {
  handedValue,
  worksheetOperandRows,
  worksheetScalarOperand,
  worksheetScalarValue,
} from "../arguments/operands";
import { type ArgumentCount, functionFamily } from "../function-family";

type LogicalFunction = {
  takes: ArgumentCount;
  compute: (engine: FunctionEngine, ...args: string[]) => FormulaValue;
};

const logicalFunctions = new Map<string, LogicalFunction>([
  ["AND", { takes: [1, 255], compute: (...args) => !hasLogical(false, ...args) }],
  ["OR", { takes: [1, 255], compute: (...args) => hasLogical(true, ...args) }],
  ["NOT", { takes: 1, compute: (engine, text) => !isTrue(engine, text) }],
  ["IF", { takes: [2, 3], compute: chooseByCondition }],
  ["IFS", { takes: [2, 254], compute: chooseByConditions }],
  ["IFERROR", { takes: 2, compute: unlessError }],
  ["IFNA", { takes: 2, compute: unlessNotAvailable }],
  ["CHOOSE", { takes: [2, 255], compute: chooseByIndex }],
]);

export const worksheetLogicalFunction = functionFamily(
  logicalFunctions,
  ({ compute }, engine, args) => compute(engine, ...args),
);

function isTrue(engine: FunctionEngine, text: string): boolean {
  return logical(worksheetScalarOperand(engine, text));
}

/** Looks at every item, because an error anywhere is the result. */
function hasLogical(wanted: boolean, engine: FunctionEngine, ...args: string[]): boolean {
  let counted = 0;
  let found = false;
  for (const text of args) {
    if (!(wanted && isErrorTest(text))) refuseEachCell(engine, text);
    for (const item of worksheetOperandRows(engine, text)) {
      engine.calculationBudget.charge();
      if (isPassedOver(item)) continue;
      counted++;
      if (logical(item) === wanted) found = true;
    }
  }
  return counted > 0 ? found : failWith("#VALUE!");
}

/** Of a whole range, these tell whether any cell has the error, as OR would. */
function isErrorTest(text: string): boolean {
  const node = argumentTree(text);
  return node.kind === "call" && ["ISERROR", "ISERR", "ISNA"].includes(node.name);
}

/** Blank cells and texts, except for "TRUE" and "FALSE" in the formula itself. */
function isPassedOver({ value, blank, reference }: OperandResult): boolean {
  if (blank) return reference;
  return typeof value === "string" && (reference || !isLogicalText(value));
}

function handedArgument(engine: FunctionEngine, text: string): FormulaValue {
  return handedValue(worksheetScalarOperand(engine, text));
}

function chooseByCondition(
  engine: FunctionEngine,
  condition: string,
  whenTrue: string,
  whenFalse?: string,
): FormulaValue {
  const chosen = isTrue(engine, condition) ? whenTrue : whenFalse;
  return chosen === undefined ? false : handedArgument(engine, chosen);
}

function chooseByConditions(engine: FunctionEngine, ...pairs: string[]): FormulaValue {
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  for (let at = 0; at < pairs.length; at += 2)
    if (isTrue(engine, pairs[at]!)) return handedArgument(engine, pairs[at + 1]!);
  return failWith("#N/A");
}

function unlessError(engine: FunctionEngine, text: string, instead: string): FormulaValue {
  const item = worksheetScalarOperand(engine, text);
  return item.error ? handedArgument(engine, instead) : handedValue(item);
}

function unlessNotAvailable(engine: FunctionEngine, text: string, instead: string): FormulaValue {
  const item = worksheetScalarOperand(engine, text);
  return item.error === "#N/A" ? handedArgument(engine, instead) : handedValue(item);
}

function chooseByIndex(engine: FunctionEngine, ...args: string[]): FormulaValue {
  const index = Math.trunc(plainNumber(worksheetScalarValue(engine, args[0]!)));
  const chosen = index >= 1 ? args[index] : undefined;
  return chosen === undefined ? failWith("#VALUE!") : handedArgument(engine, chosen);
}
