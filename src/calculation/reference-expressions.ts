// Expressions that stand for cells rather than for a value: ranges with calculated
// ends, and OFFSET, INDEX, IF, CHOOSE and XLOOKUP where they lead to cells. Only what
// selects the cells is calculated, never the cells themselves.

import { passSignals } from "../formula/calculation-signals";
import { rectangleBetween } from "../formula/cell-address";
import { isSameName } from "../formula/identifiers";
import { refuse, severalWorksheets, wholeLines } from "../formula/refusal";
import {
  type FormulaAstNode,
  type FunctionEngine,
  isPlainReference,
  type PlainReference,
  type ReferenceLocation,
} from "../formula/types";
import { failureText, failWith } from "../formula/values/worksheet-errors";
import { plainNumber } from "../formula/values/worksheet-values";
import { indexedPart } from "../functions/lookup/index-selection";
import { offsetReferenceLocation } from "../functions/lookup/offset-function";

const deepestReference = 64;

type PlainResolver = (reference: PlainReference) => ReferenceLocation;

type CallNode = Extract<FormulaAstNode, { kind: "call" }>;
type BinaryNode = Extract<FormulaAstNode, { kind: "binary" }>;

/** One call of the resolver below for a part of the expression, a level deeper. */
type PartResolver = (node: FormulaAstNode) => ReferenceLocation;

export function resolveReferenceExpression(
  engine: FunctionEngine,
  node: FormulaAstNode,
  resolvePlain: PlainResolver,
  depth = 0,
): ReferenceLocation {
  if (depth > deepestReference) failWith("#NUM!");
  engine.calculationBudget.charge();
  const resolve: PartResolver = (part) =>
    resolveReferenceExpression(engine, part, resolvePlain, depth + 1);
  if (isPlainReference(node)) return resolvePlain(node);
  switch (node.kind) {
    case "group":
      return resolve(node.value);
    case "binary":
      if (node.operator !== ":") break;
      return spannedCells(node, resolve);
    case "call":
      return (callResolvers.get(node.name) ?? failWith("#VALUE!"))(engine, node, resolve);
  }
  // A value where cells belong is no reference, and a reference made of one is wrong.
  return failWith(depth === 0 ? "#REF!" : "#VALUE!");
}

/**
 * Columns, rows and runs of worksheets aren't read. Their ends would pass for names that
 * nobody has defined.
 */
function spannedCells({ left, right }: BinaryNode, resolve: PartResolver): ReferenceLocation {
  if (isWholeLine(left) || isWholeLine(right)) refuse(wholeLines);
  if (left.kind === "name" && right.kind === "cell" && !left.sheet && right.sheet)
    refuse(severalWorksheets);
  const [one, other] = [resolve(left), resolve(right)];
  if (!isSameName(one.sheet, other.sheet)) refuse(severalWorksheets);
  const { start } = rectangleBetween(one.start, other.start);
  const { end } = rectangleBetween(one.end, other.end);
  return { sheet: one.sheet, start, end };
}

/**
 * The end of whole columns or rows, such as B:B or 2:3. The letters read as a name, the
 * digits as a number.
 */
function isWholeLine(node: FormulaAstNode): boolean {
  return node.kind === "number" || (node.kind === "name" && /^[A-Z]{1,3}$/i.test(node.name));
}

type CallResolver = (
  engine: FunctionEngine,
  node: CallNode,
  resolve: PartResolver,
) => ReferenceLocation;

const callResolvers: ReadonlyMap<string, CallResolver> = new Map<string, CallResolver>([
  ["IF", (engine, node, resolve) => resolve(chosenByIf(engine, node))],
  ["CHOOSE", (engine, node, resolve) => resolve(chosenByIndex(engine, node))],
  ["INDEX", indexedCells],
  ["OFFSET", (engine, { args }, resolve) => offsetReferenceLocation(engine, args, resolve)],
  ["XLOOKUP", foundCells],
]);

/** Whether an expression may stand for cells. Only resolving it tells for certain. */
export function mayLeadToCells(node: FormulaAstNode): boolean {
  switch (node.kind) {
    case "group":
      return mayLeadToCells(node.value);
    case "binary":
      return node.operator === ":";
    case "call":
      return callResolvers.has(node.name);
  }
  return isPlainReference(node);
}

const one: FormulaAstNode = { kind: "number", value: 1 };
const zero: FormulaAstNode = { kind: "number", value: 0 };
const missing: FormulaAstNode = { kind: "missing" };

function chosenByIf(engine: FunctionEngine, { args }: CallNode): FormulaAstNode {
  const [condition, whenTrue, whenFalse] = args;
  if (!condition || !whenTrue || args.length > 3) return failWith("#VALUE!");
  const isTrue = engine.executeFunction("IF", [condition, one, zero]) === 1;
  return (isTrue ? whenTrue : whenFalse) ?? failWith("#VALUE!");
}

function chosenByIndex(engine: FunctionEngine, { args }: CallNode): FormulaAstNode {
  if (args.length < 2 || args.length > 255) failWith("#VALUE!");
  const index = Math.trunc(plainNumber(engine.evalArg(args[0]!)));
  return (index >= 1 ? args[index] : undefined) ?? failWith("#VALUE!");
}

function indexedCells(engine: FunctionEngine, { args }: CallNode, resolve: PartResolver) {
  if (args.length !== 2 && args.length !== 3) failWith("#VALUE!");
  const area = resolve(args[0]!);
  const index = (node: FormulaAstNode) => (node.kind === "missing" ? 0 : engine.evalArg(node));
  const [, row, column] = args;
  return { ...area, ...indexedPart(area, index(row!), column && index(column)) };
}

function foundCells(engine: FunctionEngine, { args }: CallNode, resolve: PartResolver) {
  if (args.length < 3 || args.length > 6) failWith("#VALUE!");
  const [key, keys, values, instead, ...modes] = args;
  const nodes = [key!, keys!, modes[0] ?? missing, modes[1] ?? missing];
  let position: number;
  try {
    position = engine.executeFunction("XMATCH", nodes) as number;
  } catch (failure) {
    passSignals(failure);
    if (failureText(failure) !== "#N/A" || !instead || instead.kind === "missing") throw failure;
    return resolve(instead);
  }

  const from = resolve(keys!);
  const to = resolve(values!);
  const height = from.end.row - from.start.row + 1;
  const width = from.end.col - from.start.col + 1;
  if (height > 1 && width > 1) failWith("#VALUE!");
  if (!Number.isInteger(position) || position < 1 || position > height * width) failWith("#REF!");
  if (width === 1) {
    if (to.end.row - to.start.row + 1 !== height) failWith("#VALUE!");
    const row = to.start.row + position - 1;
    return { ...to, start: { row, col: to.start.col }, end: { row, col: to.end.col } };
  }
  if (to.end.col - to.start.col + 1 !== width) failWith("#VALUE!");
  const col = to.start.col + position - 1;
  return { ...to, start: { row: to.start.row, col }, end: { row: to.end.row, col } };
}
