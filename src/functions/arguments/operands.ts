// Reads the arguments of functions as items that remember where they came from: a
// cell's text is passed over by SUM, the same text written in the formula is not.

import { passSignals } from "../../formula/calculation-signals";
import { refuse, severalValues } from "../../formula/refusal";
import type {
  Argument,
  FormulaAstNode,
  FormulaValue,
  FunctionEngine,
  OperandResult,
  ScalarValue,
} from "../../formula/types";
import { failureText, failWith, isWorksheetErrorText } from "../../formula/values/worksheet-errors";
import {
  blankValue,
  plainNumber,
  worksheetCoerceNumber,
} from "../../formula/values/worksheet-values";
import { indexReferenceSelection } from "../lookup/index-selection";

const deepestOperand = 64;

const one: FormulaAstNode = { kind: "number", value: 1 };
const zero: FormulaAstNode = { kind: "number", value: 0 };

type CallNode = Extract<FormulaAstNode, { kind: "call" }>;

/** One finite number, read as number arguments are. */
export function worksheetNumberArgument(engine: FunctionEngine, argument: Argument): number {
  return worksheetCoerceNumber(worksheetScalarValue(engine, argument));
}

/** One value; 0 for a blank cell. Fails with the cell's error. */
export function worksheetScalarValue(engine: FunctionEngine, argument: Argument): ScalarValue {
  return operandValue(worksheetScalarOperand(engine, argument));
}

/** The value of an item; 0 for a blank cell. Fails with the item's error. */
export function operandValue(item: OperandResult): ScalarValue {
  if (item.error) return failWith(item.error);
  return item.blank ? 0 : item.value;
}

/** The value that a function hands on without calculating, in which a blank cell stays one. */
export function handedValue(item: OperandResult): ScalarValue {
  return item.blank ? blankValue : operandValue(item);
}

/** The same for an area: one cell gives its value, several give a list. */
export function handedValues(items: readonly OperandResult[]): FormulaValue {
  return items.length === 1 ? handedValue(items[0]!) : items.map(operandValue);
}

/** One item, which may be an error. Several cells are refused. */
export function worksheetScalarOperand(engine: FunctionEngine, argument: Argument): OperandResult {
  const items = argumentItems(engine, argument);
  return items.length === 1 ? items[0]! : refuse(severalValues);
}

/** What an argument holds. Any worksheet error met on the way becomes the only item. */
export function argumentItems(engine: FunctionEngine, argument: Argument): OperandResult[] {
  return orErrorItem(() => formulaOperandResults(engine, argument));
}

/** The same of an argument that takes several values. */
export function worksheetOperandRows(engine: FunctionEngine, argument: Argument): OperandResult[] {
  return engine.asList(() => argumentItems(engine, argument));
}

/** The same, but malformed calls fail by themselves. */
export function listedItems(engine: FunctionEngine, argument: Argument): OperandResult[] {
  return engine.asList(() => formulaOperandResults(engine, argument));
}

/** The values of an argument that takes several. Fails with the first error among them. */
export function listedValues(engine: FunctionEngine, argument: Argument): ScalarValue[] {
  if (argument.kind === "missing") return [""];
  return worksheetOperandRows(engine, argument).map(({ error, value }) =>
    error ? failWith(error) : value,
  );
}

/** A worksheet error as the only item. Throws every other failure again. */
export function errorResult(failure: unknown): OperandResult[] {
  passSignals(failure);
  const error = failureText(failure);
  if (!isWorksheetErrorText(error)) throw failure;
  return [{ error, blank: false, reference: false }];
}

function orErrorItem(read: () => OperandResult[]): OperandResult[] {
  try {
    return read();
  } catch (failure) {
    return errorResult(failure);
  }
}

/**
 * The items of a part of an argument. Fails by itself only for nesting that is too
 * deep and for malformed IF, CHOOSE, IFERROR and IFNA; other errors are items.
 */
export function formulaOperandResults(
  engine: FunctionEngine,
  node: FormulaAstNode,
  depth = 0,
): OperandResult[] {
  if (depth > deepestOperand) failWith("#NUM!");
  engine.calculationBudget.charge();
  switch (node.kind) {
    case "group":
      return formulaOperandResults(engine, node.value, depth + 1);
    case "unary":
      if (node.operator !== "+") break;
      return formulaOperandResults(engine, node.value, depth + 1).map((item) => ({
        ...asWritten(item),
        blank: false,
      }));
    case "binary":
      if (node.operator !== ":") break;
      return cellItems(engine, node);
    case "cell":
    case "range":
    case "structured":
      return cellItems(engine, node);
    case "name":
      return namedItems(engine, node);
    case "call":
      return callItems(engine, node, depth);
  }
  return valueItems(engine, node);
}

function cellItems(engine: FunctionEngine, node: FormulaAstNode): OperandResult[] {
  try {
    return engine.referenceData(node).results;
  } catch (failure) {
    return errorResult(failure);
  }
}

/** A name may stand for cells or for a value. */
function namedItems(engine: FunctionEngine, node: FormulaAstNode): OperandResult[] {
  try {
    return engine.referenceData(node).results;
  } catch (failure) {
    const error = failureText(failure);
    return error === "#VALUE!" || error === "#NAME?"
      ? valueItems(engine, node)
      : errorResult(failure);
  }
}

function callItems(engine: FunctionEngine, node: CallNode, depth: number): OperandResult[] {
  switch (node.name) {
    case "IF":
      return chosenByIf(engine, node, depth);
    case "CHOOSE":
      return chosenByIndex(engine, node, depth);
    case "IFERROR":
    case "IFNA":
      return withoutErrors(engine, node, depth);
    case "OFFSET":
      return cellItems(engine, node);
    case "XLOOKUP":
      return orValue(engine, node, () => engine.referenceData(node).results);
    case "INDEX":
      if (node.args.length !== 2 && node.args.length !== 3) break;
      return orValue(engine, node, () => indexedItems(engine, node));
  }
  return valueItems(engine, node);
}

function orValue(engine: FunctionEngine, node: CallNode, read: () => OperandResult[]) {
  try {
    return read();
  } catch (failure) {
    passSignals(failure);
    return valueItems(engine, node);
  }
}

/** What the engine makes of the node. Only elements of a list count as read from cells. */
function valueItems(engine: FunctionEngine, node: FormulaAstNode): OperandResult[] {
  return orErrorItem(() => {
    const value = node.kind === "missing" ? 0 : engine.evalArg(node);
    if (typeof value !== "object") return [written(value)];
    if (value.length === 0) refuse(severalValues);
    return value.map((element) => ({ value: element, blank: false, reference: true }));
  });
}

function written(value: ScalarValue): OperandResult {
  return { value, blank: false, reference: false };
}

/** The item as if the formula itself held it; a blank cell is the number 0. */
function asWritten(item: OperandResult): OperandResult {
  if (item.error) return { ...item, reference: false };
  return { ...item, value: item.blank ? 0 : item.value, reference: false };
}

/** Of several values, texts and booleans count as those of cells do. */
function handedOn(items: readonly OperandResult[]): OperandResult[] {
  return items.map((item) =>
    items.length === 1 || item.blank ? asWritten(item) : { ...item, reference: true },
  );
}

function chosenByIf(engine: FunctionEngine, { args }: CallNode, depth: number): OperandResult[] {
  const [condition, whenTrue, whenFalse] = args;
  if (!condition || !whenTrue || args.length > 3) return failWith("#VALUE!");
  let isTrue: boolean;
  try {
    isTrue = engine.executeFunction("IF", [condition, one, zero]) === 1;
  } catch (failure) {
    return errorResult(failure);
  }
  const chosen = isTrue ? whenTrue : whenFalse;
  return chosen ? formulaOperandResults(engine, chosen, depth + 1) : [written(false)];
}

function chosenByIndex(engine: FunctionEngine, { args }: CallNode, depth: number): OperandResult[] {
  if (args.length < 2 || args.length > 255) failWith("#VALUE!");
  let index: number;
  try {
    index = Math.trunc(plainNumber(engine.evalArg(args[0]!)));
  } catch (failure) {
    return errorResult(failure);
  }
  const chosen = index >= 1 ? args[index] : undefined;
  return chosen ? formulaOperandResults(engine, chosen, depth + 1) : failWith("#VALUE!");
}

function withoutErrors(
  engine: FunctionEngine,
  { name, args }: CallNode,
  depth: number,
): OperandResult[] {
  const [first, instead] = args;
  if (!first || !instead || args.length > 2) return failWith("#VALUE!");
  const items = formulaOperandResults(engine, first, depth + 1);
  const isCaught = ({ error }: OperandResult) => error && (name === "IFERROR" || error === "#N/A");
  const others = items.some(isCaught) ? formulaOperandResults(engine, instead, depth + 1) : [];
  if (items.length === 1) return handedOn(others.length > 0 ? others : items);
  if (others.length > 1) refuse(severalValues);
  return handedOn(items.map((item) => (isCaught(item) ? others[0]! : item)));
}

function indexedItems(engine: FunctionEngine, { args }: CallNode): OperandResult[] {
  const [source, row, column] = args;
  const { start, end, results } = engine.referenceData(source!);
  const index = (node: FormulaAstNode | undefined) =>
    !node || node.kind === "missing" ? 0 : engine.evalArg(node);
  const { contains } = indexReferenceSelection(
    end.row - start.row + 1,
    end.col - start.col + 1,
    index(row),
    index(column),
    args.length === 3,
  );
  return results.filter((_, position) => contains(position));
}
