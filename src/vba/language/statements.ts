// Reads the statements of procedures.

import { vbaFailure } from "../runtime/values/failures";
import { readCallOrAssignment } from "./call-or-assignment";
import { readDeclaration, readRedimItem } from "./declared-items";
import { readExpression } from "./expressions";
import type {
  CaseTest,
  ComparisonOperator,
  Expression,
  LoopCondition,
  Statement,
} from "./syntax-tree";
import type { TokenReader } from "./token-reader";

/**
 * The condition looks pointless but makes the type apply to each member of the union. A plain Omit
 * on the union would keep just the fields that all statements share.
 */
type WithoutLine<Node> = Node extends unknown ? Omit<Node, "line"> : never;
/**
 * What the readers below return; readStatement adds the line in one place.
 */
export type StatementNode = WithoutLine<Statement>;

/**
 * Blocks are read by recursion, and this bounds how deep it goes.
 */
const deepestStatement = 64;

/** The statements up to one of the closing words, which stays. */
export function readBlock(
  reader: TokenReader,
  closing: readonly string[],
  depth = 0, // how many statements stand around the block
): Statement[] {
  // Comes first, so that source nested too deeply fails before the next level is read.
  checkDepth(depth);
  const body: Statement[] = [];
  reader.skipEnds();
  // The end of the tokens stops the block as well. A missing closing word then shows when the
  // caller expects it.
  while (reader.current.t !== "eof" && !closing.some((word) => reader.is(word))) {
    const statement = readStatement(reader, depth);
    body.push(statement);
    // A line's number needs no colon behind it.
    if (statement.type !== "label" || reader.isAtEnd) reader.ends();
  }
  return body;
}

function checkDepth(depth: number): void {
  if (depth > deepestStatement)
    throw vbaFailure(`VBA statement nesting exceeds ${deepestStatement} levels.`);
}

function readStatement(reader: TokenReader, depth: number): Statement {
  // Noted before reading moves the reader on, so a block carries the line of its first word and
  // not of its last.
  const { line } = reader.current;
  return { ...readNode(reader, depth), line } as Statement;
}

/**
 * The depth goes to every reader, but only those with statements inside them use it.
 */
type NodeReader = (reader: TokenReader, depth: number) => StatementNode;

/** By the keyword that begins them, which has been taken. */
const readers = new Map<string | number, NodeReader>([
  ["dim", (reader) => readDeclaration(reader, false)],
  ["static", (reader) => ({ ...readDeclaration(reader, false), static: true })],
  ["const", (reader) => readDeclaration(reader, true)],
  ["redim", readRedim],
  ["erase", (reader) => ({ type: "erase", targets: readExpressions(reader) })],
  ["on", readOn],
  ["goto", (reader) => ({ type: "goto", label: readLabel(reader, "Expected a label") })],
  [
    "gosub",
    (reader) => ({ type: "gosub", label: readLabel(reader, "Expected a subroutine label") }),
  ],
  ["return", () => ({ type: "gosubReturn" })],
  ["resume", readResume],
  ["error", (reader) => ({ type: "raise", value: readExpression(reader) })],
  ["select", readSelect],
  ["if", readIf],
  ["for", readFor],
  ["do", readDo],
  ["while", readWhile],
  ["with", readWith],
  ["exit", readExit],
  ["rem", readRemark],
  ["attribute", readRemark],
]);

/**
 * Looked up for the first word of a statement alone, so a member called Open behind a point isn't
 * affected.
 */
const refused = new Set<string | number>(
  "declare open close shell kill filecopy mkdir rmdir chdir chdrive stop end raiseevent".split(" "),
);

/** With these, a colon behind them doesn't make a label. */
const keywords = new Set<string | number>([
  ...readers.keys(),
  ..."call set let else elseif case loop next wend open close stop end raiseevent".split(" "),
]);

/**
 * The order matters: labels first, because a label may look like a call, then the known keywords,
 * then the refused ones. What remains is left to readCallOrAssignment.
 */
function readNode(reader: TokenReader, depth: number): StatementNode {
  const { t, v } = reader.current;
  if (isLabel(reader)) {
    reader.position++;
    return { type: "label", name: String(v) };
  }
  const read = t === "name" ? readers.get(v) : undefined;
  if (read) {
    reader.position++;
    return read(reader, depth);
  }
  if (t === "name" && refused.has(v)) reader.fail(`Unsupported VBA statement ${v}`);
  return readCallOrAssignment(reader);
}

/** The first name of a line with a colon behind it, or the line's number. */
function isLabel({ current, next, startsLine }: TokenReader): boolean {
  // After a colon in the middle of a line no label can stand, so in a = 1: Refresh: the second
  // part is a call.
  if (!startsLine) return false;
  if (current.t === "number") return true;
  return current.t === "name" && next.colon === true && !keywords.has(current.v);
}

function readExpressions(reader: TokenReader): Expression[] {
  const expressions = [readExpression(reader)];
  while (reader.take(",")) expressions.push(readExpression(reader));
  return expressions;
}

function readRedim(reader: TokenReader): StatementNode {
  const preserve = reader.take("preserve");
  const items = [readRedimItem(reader)];
  while (reader.take(",")) items.push(readRedimItem(reader));
  return { type: "redim", preserve, items };
}

function readRemark(reader: TokenReader): StatementNode {
  // Skips to the end of the line, colons included. The empty statement is there because each
  // reader must return a node.
  reader.skipLine();
  return { type: "empty" };
}

// --- Jumps ----------------------------------------------------------------------

function readLabel(reader: TokenReader, otherwise: string): string {
  const { t, v } = reader.current;
  // A sign is neither name nor number, which is why On Error GoTo -1 is refused.
  if (t !== "name" && t !== "number") reader.fail(otherwise);
  reader.position++;
  return String(v);
}

/**
 * On Error is told apart first. Otherwise an expression follows, which ends before GoSub or GoTo
 * as these are no operators.
 */
function readOn(reader: TokenReader): StatementNode {
  if (reader.take("error")) return readOnError(reader);
  const value = readExpression(reader);
  const subroutine = reader.take("gosub");
  if (!subroutine) reader.expect("goto");
  const labels: string[] = [];
  // At least one label is needed. On x GoSub a, 20 gives the labels "a" and "20" in that order.
  do labels.push(readLabel(reader, "Expected a branch label"));
  while (reader.take(","));
  return { type: "computedBranch", value, subroutine, labels };
}

function readOnError(reader: TokenReader): StatementNode {
  if (reader.take("resume")) {
    reader.expect("next");
    return { type: "onError", mode: "next" };
  }
  reader.expect("goto");
  // Has to be found out before readLabel moves past the token and turns the number into text.
  const isOff = reader.current.t === "number" && reader.current.v === 0;
  const label = readLabel(reader, "Expected an error-handler label");
  return { type: "onError", mode: isOff ? "off" : "label", label };
}

function readResume(reader: TokenReader): StatementNode {
  if (reader.take("next")) return { type: "resume", mode: "next" };
  // Else ends the statement too, as in If a Then Resume Else b = 1, where it must not be read as a
  // label.
  if (reader.isAtEnd || reader.is("else")) return { type: "resume", mode: "retry" };
  const label = readLabel(reader, "Expected Resume Next or a label");
  // Resume 0 means the same as Resume alone, but carries a label of null where the bare form has
  // none.
  return label === "0"
    ? { type: "resume", mode: "retry", label: null }
    : { type: "resume", mode: "label", label };
}

const exits = ["sub", "function", "property", "for", "do"] as const;

function readExit(reader: TokenReader): StatementNode {
  const word = reader.identifier();
  // While and Select aren't among the targets, so Exit Select fails here.
  const target = exits.find((one) => one === word) ?? reader.fail("Unsupported Exit target");
  return { type: "exit", target };
}

// --- Blocks ---------------------------------------------------------------------

function readIf(reader: TokenReader, depth: number): StatementNode {
  const condition = readExpression(reader);
  reader.expect("then");
  // What stands behind Then decides the form: the end of the line opens a block, and anything else
  // is an If on one line.
  if (!reader.isAtEnd) return readLineIf(reader, condition, depth);
  // readBlock leaves the closing word in place, so the loop and the tests below can see which of
  // the three it was.
  const closing = ["elseif", "else", "end"];
  const branches = [{ condition, body: readBlock(reader, closing, depth + 1) }];
  while (reader.take("elseif")) {
    const next = readExpression(reader);
    reader.expect("then");
    reader.ends();
    branches.push({ condition: next, body: readBlock(reader, closing, depth + 1) });
  }
  let otherwise: Statement[] = [];
  if (reader.take("else")) {
    reader.ends();
    // After Else only End closes, so no further ElseIf branch is read.
    otherwise = readBlock(reader, ["end"], depth + 1);
  }
  reader.expect("end");
  reader.expect("if");
  return { type: "if", branches, otherwise };
}

function readLineIf(reader: TokenReader, condition: Expression, depth: number): StatementNode {
  // No readBlock is involved here, so the depth has to be checked by hand, or a row of If a Then
  // If b Then would escape the limit.
  checkDepth(depth + 1);
  const body = [readStatement(reader, depth + 1)];
  // An inner If on the same line has already taken its Else by now, so in If a Then If b Then x
  // Else y the Else belongs to b.
  const otherwise = reader.take("else") ? [readStatement(reader, depth + 1)] : [];
  // A colon here would add a second statement, as in If a Then b: c, which this form doesn't read.
  if (reader.current.colon) reader.fail("Use block If for multiple conditional statements");
  return { type: "if", branches: [{ condition, body }], otherwise };
}

function readSelect(reader: TokenReader, depth: number): StatementNode {
  reader.expect("case");
  const value = readExpression(reader);
  reader.ends();
  const branches: { cases: CaseTest[]; body: Statement[] }[] = [];
  let otherwise: Statement[] = [];
  while (reader.take("case")) {
    if (reader.take("else")) {
      reader.ends();
      // Case Else has to be last: the block stops only at End, and the loop is left.
      otherwise = readBlock(reader, ["end"], depth + 1);
      break;
    }
    const cases = [readCase(reader)];
    while (reader.take(",")) cases.push(readCase(reader));
    reader.ends();
    // Stops at the next Case or at End without consuming it; the loop's condition then tries Case
    // again.
    branches.push({ cases, body: readBlock(reader, ["case", "end"], depth + 1) });
  }
  reader.expect("end");
  reader.expect("select");
  return { type: "select", value, branches, otherwise };
}

const comparisons: readonly ComparisonOperator[] = ["=", "<>", "<", ">", "<=", ">="];

/**
 * Brings the three forms into one shape: Is > 10 gives the operator >, 1 To 3 gives range with an
 * end, and a plain 5 gives =.
 */
function readCase(reader: TokenReader): CaseTest {
  if (reader.take("is")) {
    const op = comparisons.find((one) => reader.take(one));
    return { op: op ?? reader.fail("Expected Case comparison"), value: readExpression(reader) };
  }
  const value = readExpression(reader);
  return reader.take("to")
    ? { op: "range", value, end: readExpression(reader) }
    : { op: "=", value };
}

function readFor(reader: TokenReader, depth: number): StatementNode {
  if (reader.take("each")) {
    const variable = reader.identifier();
    reader.expect("in");
    const source = readExpression(reader);
    return { type: "each", variable, source, body: readLoopBody(reader, variable, depth) };
  }
  const variable = reader.identifier();
  reader.expect("=");
  const start = readExpression(reader);
  reader.expect("to");
  const end = readExpression(reader);
  // A missing Step becomes the number 1 in the tree, so a For node has a step in either case.
  const step: Expression = reader.take("step")
    ? readExpression(reader)
    : { type: "numeric", raw: "1" };
  const body = readLoopBody(reader, variable, depth);
  return { type: "for", variable, start, end, step, body };
}

/**
 * Shared by For and For Each, which differ only in their heads.
 */
function readLoopBody(reader: TokenReader, variable: string, depth: number): Statement[] {
  reader.ends();
  const body = readBlock(reader, ["next"], depth + 1);
  reader.expect("next");
  // The name behind Next may be left out. If there is one it must be that of this loop, so crossed
  // loops are refused.
  if (reader.current.t === "name" && reader.identifier() !== variable)
    reader.fail("Next variable does not match For");
  return body;
}

function readDo(reader: TokenReader, depth: number): StatementNode {
  // Tried before and after the body with the same function. Do While a with Loop Until b fills
  // both and fails; with neither, the node has no condition.
  const before = readCondition(reader);
  reader.ends();
  const body = readBlock(reader, ["loop"], depth + 1);
  reader.expect("loop");
  const after = readCondition(reader);
  if (before && after) reader.fail("A Do loop can have only one condition");
  return { type: "do", ...(before && { before }), ...(after && { after }), body };
}

function readCondition(reader: TokenReader): LoopCondition | undefined {
  // The word is consumed by the search itself, so the expression can follow at once.
  const mode = (["while", "until"] as const).find((word) => reader.take(word));
  return mode && { mode, value: readExpression(reader) };
}

/**
 * Gives the same node as Do While with Loop, so there is no separate statement type for While and
 * Wend.
 */
function readWhile(reader: TokenReader, depth: number): StatementNode {
  const before: LoopCondition = { mode: "while", value: readExpression(reader) };
  reader.ends();
  const body = readBlock(reader, ["wend"], depth + 1);
  reader.expect("wend");
  return { type: "do", before, body };
}

function readWith(reader: TokenReader, depth: number): StatementNode {
  // Read before withDepth goes up, so the target of an inner With .y is read at the depth of the
  // outer block, to which its point belongs.
  const target = readExpression(reader);
  reader.ends();
  reader.withDepth++;
  const body = readBlock(reader, ["end"], depth + 1);
  // Lowered as soon as the body ends, so that what follows End With is read at the former depth.
  reader.withDepth--;
  reader.expect("end");
  reader.expect("with");
  return { type: "with", target, body };
}
