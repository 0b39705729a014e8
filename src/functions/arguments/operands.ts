// Reads the arguments of functions as items that remember where they came from: a
// cell's text is passed over by SUM, the same text written in the formula is not.

import { passSignals } from "../../formula/calculation-signals";
import { refuse, severalValues } from "../../formula/refusal";
import {
  type Argument,
  type CellList,
  type FormulaValue,
  type FunctionEngine,
  isPlainReference,
  type OperandResult,
  type ReferenceData,
  type ScalarValue,
} from "../../formula/types";
import { failureText, failWith, isWorksheetErrorText } from "../../formula/values/worksheet-errors";
import {
  blankValue,
  plainNumber,
  worksheetCoerceNumber,
} from "../../formula/values/worksheet-values";

const deepestOperand = 64;

const one: Argument = { kind: "number", value: 1 };
const zero: Argument = { kind: "number", value: 0 };

type CallNode = Extract<Argument, { kind: "call" }>;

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
export function handedValues(items: Items): FormulaValue {
  return items.length === 1 ? handedValue(items[0]!) : items.map(operandValue);
}

/** One item, which may be an error. Several cells are refused. */
export function worksheetScalarOperand(engine: FunctionEngine, argument: Argument): OperandResult {
  const items = argumentItems(engine, argument);
  return items.length === 1 ? items[0]! : refuse(severalValues);
}

/** What an argument holds. Any worksheet error met on the way becomes the only item. */
export function argumentItems(engine: FunctionEngine, argument: Argument): Items {
  return itemsOf(orErrorItem(() => operandList(engine, argument)));
}

/** The same of an argument that takes several values. */
export function worksheetOperandItems(engine: FunctionEngine, argument: Argument): Items {
  return itemsOf(worksheetOperandList(engine, argument));
}

/** The same without a copy of cells that formulas share. */
export function worksheetOperandList(engine: FunctionEngine, argument: Argument): CellList {
  return engine.asList(() => orErrorItem(() => operandList(engine, argument)));
}

/** The same, but malformed calls fail by themselves. */
function listedCells(engine: FunctionEngine, argument: Argument): CellList {
  return engine.asList(() => operandList(engine, argument));
}

/** The same for functions to which the order doesn't matter. */
export function unorderedCells(engine: FunctionEngine, argument: Argument): CellList {
  if (!endsAlike(argument)) return listedCells(engine, argument);
  engine.calculationBudget.charge();
  return orErrorItem(() => engine.referenceData(argument).fromEnd);
}

/** Whether the formulas above and below ask for cells up to the same one, as in A5:A$99. */
export function endsAlike(argument: Argument): boolean {
  return argument.kind === "range" && argument.last.lockRow && !argument.first.lockRow;
}

export function listedItems(engine: FunctionEngine, argument: Argument): Items {
  return itemsOf(listedCells(engine, argument));
}

/** The cells of a plain reference, of which none is calculated yet. None for anything else. */
export function plainCells(engine: FunctionEngine, argument: Argument): ReferenceData | undefined {
  let node = argument;
  while (node.kind === "group") node = node.value;
  if (!isPlainReference(node)) return undefined;
  try {
    return engine.referenceData(node);
  } catch (failure) {
    passSignals(failure);
    return undefined;
  }
}

/** How a function reads the cells or values of an argument. */
export type ReadList = (engine: FunctionEngine, argument: Argument) => CellList;

/** One number for all that the arguments hold. */
export type Summary = (engine: FunctionEngine, ...args: Argument[]) => number;

type Items = readonly OperandResult[];

function itemsOf({ items, count, id }: CellList): Items {
  return id === undefined ? items : items.slice(0, count);
}

function listOf(items: Items): CellList {
  return { items, count: items.length };
}

/** The values of an argument that takes several. Fails with the first error among them. */
export function listedValues(engine: FunctionEngine, argument: Argument): ScalarValue[] {
  if (argument.kind === "missing") return [""];
  return worksheetOperandItems(engine, argument).map(({ error, value }) =>
    error ? failWith(error) : value,
  );
}

/** A worksheet error as the only item. Throws every other failure again. */
function errorList(failure: unknown): CellList {
  passSignals(failure);
  const error = failureText(failure);
  if (!isWorksheetErrorText(error)) throw failure;
  return listOf([{ error, blank: false, reference: false }]);
}

function orErrorItem(read: () => CellList): CellList {
  try {
    return read();
  } catch (failure) {
    return errorList(failure);
  }
}

/**
 * The items of a part of an argument. Fails by itself only for nesting that is too
 * deep and for malformed IF, CHOOSE, IFERROR and IFNA; other errors are items.
 */
export function formulaOperandResults(engine: FunctionEngine, node: Argument): Items {
  return itemsOf(operandList(engine, node));
}

function operandList(engine: FunctionEngine, node: Argument, depth = 0): CellList {
  if (depth > deepestOperand) failWith("#NUM!");
  engine.calculationBudget.charge();
  switch (node.kind) {
    case "group":
      return operandList(engine, node.value, depth + 1);
    case "unary": {
      if (node.operator !== "+") break;
      const items = itemsOf(operandList(engine, node.value, depth + 1));
      return listOf(items.map((item) => ({ ...asWritten(item), blank: false })));
    }
    case "binary":
      if (node.operator !== ":") break;
      return cellsOf(engine, node);
    case "cell":
    case "range":
    case "structured":
      return cellsOf(engine, node);
    case "name":
      return namedList(engine, node);
    case "call":
      return callList(engine, node, depth);
  }
  return valueList(engine, node);
}

function cellsOf(engine: FunctionEngine, node: Argument): CellList {
  return orErrorItem(() => engine.referenceData(node).list);
}

/** A name may stand for cells or for a value. */
function namedList(engine: FunctionEngine, node: Argument): CellList {
  try {
    return engine.referenceData(node).list;
  } catch (failure) {
    const error = failureText(failure);
    return error === "#VALUE!" || error === "#NAME?" ? valueList(engine, node) : errorList(failure);
  }
}

function callList(engine: FunctionEngine, node: CallNode, depth: number): CellList {
  switch (node.name) {
    case "IF":
      return chosenByIf(engine, node, depth);
    case "CHOOSE":
      return chosenByIndex(engine, node, depth);
    case "IFERROR":
    case "IFNA":
      return withoutErrors(engine, node, depth);
    case "OFFSET":
      return cellsOf(engine, node);
    case "XLOOKUP":
    case "INDEX":
      return foundCells(engine, node);
  }
  return valueList(engine, node);
}

/** What leads to no cells may still have a value. */
function foundCells(engine: FunctionEngine, node: CallNode): CellList {
  try {
    return engine.referenceData(node).list;
  } catch (failure) {
    passSignals(failure);
    return valueList(engine, node);
  }
}

/** What the engine makes of the node. Only elements of a list count as read from cells. */
function valueList(engine: FunctionEngine, node: Argument): CellList {
  return orErrorItem(() => {
    const value = node.kind === "missing" ? 0 : engine.evalArg(node);
    if (typeof value !== "object") return listOf([written(value)]);
    if (value.length === 0) refuse(severalValues);
    return listOf(value.map((element) => ({ value: element, blank: false, reference: true })));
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
function handedOn(items: Items): OperandResult[] {
  return items.map((item) =>
    items.length === 1 || item.blank ? asWritten(item) : { ...item, reference: true },
  );
}

function chosenByIf(engine: FunctionEngine, { args }: CallNode, depth: number): CellList {
  const [condition, whenTrue, whenFalse] = args;
  if (!condition || !whenTrue || args.length > 3) return failWith("#VALUE!");
  let isTrue: boolean;
  try {
    isTrue = engine.executeFunction("IF", [condition, one, zero]) === 1;
  } catch (failure) {
    return errorList(failure);
  }
  const chosen = isTrue ? whenTrue : whenFalse;
  return chosen ? operandList(engine, chosen, depth + 1) : listOf([written(false)]);
}

function chosenByIndex(engine: FunctionEngine, { args }: CallNode, depth: number): CellList {
  if (args.length < 2 || args.length > 255) failWith("#VALUE!");
  let index: number;
  try {
    index = Math.trunc(plainNumber(engine.evalArg(args[0]!)));
  } catch (failure) {
    return errorList(failure);
  }
  const chosen = index >= 1 ? args[index] : undefined;
  return chosen ? operandList(engine, chosen, depth + 1) : failWith("#VALUE!");
}

function withoutErrors(engine: FunctionEngine, { name, args }: CallNode, depth: number): CellList {
  const [first, instead] = args;
  if (!first || !instead || args.length > 2) return failWith("#VALUE!");
  const items = itemsOf(operandList(engine, first, depth + 1));
  const isCaught = ({ error }: OperandResult) => error && (name === "IFERROR" || error === "#N/A");
  const others = items.some(isCaught) ? itemsOf(operandList(engine, instead, depth + 1)) : [];
  if (items.length === 1) return listOf(handedOn(others.length > 0 ? others : items));
  if (others.length > 1) refuse(severalValues);
  return listOf(handedOn(items.map((item) => (isCaught(item) ? others[0]! : item))));
}
