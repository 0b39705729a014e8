// Expressions that stand for cells rather than for a value: ranges with calculated
// ends, and OFFSET, INDEX, IF, CHOOSE and XLOOKUP where they lead to cells. Only what
// selects the cells is calculated, never the cells themselves.

import { passSignals } from "../formula/calculation-signals";
import { getColName, rectangleBetween } from "../formula/cell-address";
import { quotedSheet } from "../formula/formula-scanner";
import { argumentText } from "../formula/formula-text";
import { isSameName } from "../formula/identifiers";
import { refuse, severalWorksheets, wholeLines } from "../formula/refusal";
import type { FormulaAstNode, FunctionEngine, ReferenceLocation } from "../formula/types";
import { failureText, failWith } from "../formula/values/worksheet-errors";
import { plainNumber } from "../formula/values/worksheet-values";
import { indexReferenceSelection } from "../functions/lookup/index-selection";
import { offsetReferenceLocation } from "../functions/lookup/offset-function";

const deepestReference = 64;
const deepestRewriting = 256;

/** Finds the cells of a plain reference: a cell, a range, a name or a table reference. */
type PlainResolver = (text: string) => ReferenceLocation;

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
  switch (node.kind) {
    case "group":
      return resolve(node.value);
    case "cell":
    case "range":
    case "name":
    case "structured":
      return resolvePlain(argumentText(node));
    case "binary":
      return node.operator === ":" ? spannedCells(node, resolve) : failWith("#VALUE!");
    case "call":
      return (callResolvers.get(node.name) ?? failWith("#VALUE!"))(engine, node, resolve);
  }
  return failWith("#VALUE!");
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
export function isWholeLine(node: FormulaAstNode): boolean {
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
    case "cell":
    case "range":
    case "name":
    case "structured":
      return true;
  }
  return false;
}

function chosenByIf(engine: FunctionEngine, { args }: CallNode): FormulaAstNode {
  const [condition, whenTrue, whenFalse] = args;
  if (!condition || !whenTrue || args.length > 3) return failWith("#VALUE!");
  const isTrue = engine.executeFunction("IF", [argumentText(condition), "1", "0"]) === 1;
  return (isTrue ? whenTrue : whenFalse) ?? failWith("#VALUE!");
}

function chosenByIndex(engine: FunctionEngine, { args }: CallNode): FormulaAstNode {
  if (args.length < 2 || args.length > 255) failWith("#VALUE!");
  const index = Math.trunc(plainNumber(engine.evalArg(argumentText(args[0]!))));
  return (index >= 1 ? args[index] : undefined) ?? failWith("#VALUE!");
}

function indexedCells(engine: FunctionEngine, { args }: CallNode, resolve: PartResolver) {
  if (args.length !== 2 && args.length !== 3) failWith("#VALUE!");
  const { sheet, start, end } = resolve(args[0]!);
  const index = (node: FormulaAstNode | undefined) =>
    !node || node.kind === "missing" ? 0 : engine.evalArg(argumentText(node));
  const { row, col } = indexReferenceSelection(
    end.row - start.row + 1,
    end.col - start.col + 1,
    index(args[1]),
    index(args[2]),
    args.length === 3,
  );
  return {
    sheet,
    start: {
      row: row ? start.row + row - 1 : start.row,
      col: col ? start.col + col - 1 : start.col,
    },
    end: { row: row ? start.row + row - 1 : end.row, col: col ? start.col + col - 1 : end.col },
  };
}

function foundCells(engine: FunctionEngine, { args }: CallNode, resolve: PartResolver) {
  if (args.length < 3 || args.length > 6) failWith("#VALUE!");
  const [key, keys, values, instead, ...modes] = args;
  const texts = [key!, keys!, modes[0], modes[1]].map((node) => (node ? argumentText(node) : ""));
  let position: number;
  try {
    position = engine.executeFunction("XMATCH", texts) as number;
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

/** Whether a node has a range with calculated ends, and the text with their addresses. */
type ExpandedExpression = { changed: false } | { changed: true; text: string };

/**
 * Replaces ranges with calculated ends by fixed addresses. Those in the arguments of
 * functions stay: functions find the cells of their arguments themselves.
 */
export function expandReferenceExpression(
  node: FormulaAstNode,
  resolve: PartResolver,
  depth = 0,
): ExpandedExpression {
  if (depth > deepestRewriting) failWith("#NUM!");
  const expand = (part: FormulaAstNode) => expandReferenceExpression(part, resolve, depth + 1);
  switch (node.kind) {
    case "group": {
      const inner = expand(node.value);
      return inner.changed ? { changed: true, text: `(${inner.text})` } : inner;
    }
    case "unary": {
      const inner = expand(node.value);
      if (!inner.changed) return inner;
      const text = node.operator === "%" ? `(${inner.text})%` : `${node.operator}(${inner.text})`;
      return { changed: true, text };
    }
    case "binary":
      return node.operator === ":"
        ? { changed: true, text: referenceExpressionAddress(resolve(node)) }
        : expandChain(node, expand);
  }
  return { changed: false };
}

/** A chain such as 1+2+3 is nested to the left as deep as it is long, and so is walked in a loop. */
function expandChain(
  last: BinaryNode,
  expand: (part: FormulaAstNode) => ExpandedExpression,
): ExpandedExpression {
  const chain = [last];
  for (let { left } = last; left.kind === "binary" && left.operator !== ":"; { left } = left)
    chain.push(left);
  let left = expand(chain.at(-1)!.left);
  for (const node of chain.reverse()) {
    const right = expand(node.right);
    if (!left.changed && !right.changed) continue;
    const textOf = (side: ExpandedExpression, part: FormulaAstNode) =>
      side.changed ? side.text : argumentText(part);
    const text = `(${textOf(left, node.left)}${node.operator}${textOf(right, node.right)})`;
    left = { changed: true, text };
  }
  return left;
}

/** Both corners of the cells, with their sheet, as a formula writes them. */
export function referenceExpressionAddress({ sheet, start, end }: ReferenceLocation): string {
  const corner = ({ row, col }: ReferenceLocation["start"]) => `$${getColName(col)}$${row + 1}`;
  return `${quotedSheet(sheet)}${corner(start)}:${corner(end)}`;
}
