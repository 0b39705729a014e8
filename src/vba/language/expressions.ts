// Reads expressions, and the types and bounds that declarations are made of.

import type { Argument, BinaryOperator, Bound, Expression } from "./syntax-tree";
import type { TokenReader } from "./token-reader";

/** How strongly operators bind. All but ^ group from the left. */
export const operatorPriorities = new Map<string | number, number>([
  ["imp", 0],
  ["eqv", 1],
  ["xor", 2],
  ["or", 3],
  ["and", 4],
  ...["=", "<>", "<", ">", "<=", ">=", "like", "is"].map((op) => [op, 6] as const),
  ["&", 7],
  ["+", 8],
  ["-", 8],
  ["mod", 9],
  ["\\", 10],
  ["*", 11],
  ["/", 11],
  ["^", 14],
]);

/** What the operands of prefixes bind at: Not a = b is Not (a = b), and -2 ^ 2 is -4. */
const afterNot = 5;
/**
 * One above the comparisons, so in TypeOf x Is Y the operand ends before Is, which readWord then
 * expects itself.
 */
const afterTypeOf = 7;
/**
 * Lies between * and ^: -a * b is (-a) * b, while -x ^ 2 keeps the power inside the sign.
 */
const afterSign = 13;

/**
 * Counts calls of readExpression that are open at once. The outermost is one of them, so 63
 * parentheses around a number pass and 64 fail.
 */
const deepestExpression = 64;
/**
 * The loops below build these chains without recursion, so the nesting limit doesn't see how deep
 * the tree grows to the left.
 */
const longestChain = 1_000; // of operators, members and indexes, which lie inside each other
const mostDimensions = 8;

/**
 * Reads an operand, then goes on as long as the next operator binds at least as strongly as
 * minimum. A weaker operator stays for the caller, whose own loop picks it up with this result as
 * its left side.
 */
export function readExpression(reader: TokenReader, minimum = 0): Expression {
  if (++reader.expressionDepth > deepestExpression)
    reader.fail(`Expression nesting exceeds ${deepestExpression} levels`);
  // Restored at the end, so the count follows one path through the tree: the links inside one
  // argument don't add to those of the next.
  const { chainLength } = reader;
  let node = readChain(reader, readPrimary(reader));
  for (;;) {
    const { t, v } = reader.current;
    // Words such as mod and like arrive as names, hence both token types. A string with the text
    // "and" is neither, and ends the expression.
    const priority = t === "op" || t === "name" ? operatorPriorities.get(v) : undefined;
    if (priority === undefined || priority < minimum) break;
    reader.position++;
    lengthenChain(reader);
    // With a - b - c the right side is read at 9, stops before the second minus at 8, and the loop
    // makes (a - b) - c. For ^ the minimum stays 14, so the right side takes the following power
    // too.
    const right = readExpression(reader, v === "^" ? priority : priority + 1);
    node = { type: "binary", op: v as BinaryOperator, left: node, right };
  }
  reader.expressionDepth--;
  reader.chainLength = chainLength;
  return node;
}

export function lengthenChain(reader: TokenReader): void {
  if (++reader.chainLength > longestChain)
    reader.fail("This expression is too long. Split it into several statements");
}

function readPrimary(reader: TokenReader): Expression {
  const { t, v, raw, kind } = reader.current;
  switch (t) {
    case "number":
      reader.position++;
      return { type: "numeric", raw: raw!, kind };
    case "string":
      reader.position++;
      return { type: "literal", value: v };
    case "date":
      reader.position++;
      return { type: "date", raw: String(v) };
    case "name":
      return readWord(reader);
  }
  if (reader.take("(")) {
    const inner = readExpression(reader);
    reader.expect(")");
    // The mark keeps (a) distinguishable from a, as the tree has no node for parentheses.
    return { ...inner, parenthesized: true };
  }
  // Numbers, strings, dates and names have returned by now, so comparing v alone is enough.
  if (v === "-" || v === "+") {
    reader.position++;
    return { type: "unary", op: v, value: readExpression(reader, afterSign) };
  }
  return reader.take(".") ? readMember(reader, { type: "with" }) : noExpression(reader);
}

function noExpression(reader: TokenReader): never {
  return reader.fail("Expected an expression");
}

function readWord(reader: TokenReader): Expression {
  if (reader.take("not"))
    return { type: "unary", op: "not", value: readExpression(reader, afterNot) };
  if (reader.take("typeof")) {
    const value = readExpression(reader, afterTypeOf);
    reader.expect("is");
    return { type: "typeOf", value, kind: readType(reader) };
  }
  return reader.take("new") ? { type: "new", name: readType(reader) } : readName(reader);
}

export function readName(reader: TokenReader): Expression {
  const { v: name, raw } = reader.writtenName();
  // The $ is looked for in the name as it was written, so Left$ and Left give nodes that differ in
  // this flag.
  return { type: "name", name, stringReturn: raw.endsWith("$") };
}

/** The point has been taken. */
export function readMember(reader: TokenReader, target: Expression): Expression {
  const { v: name, raw } = reader.writtenName();
  return { type: "member", target, name, stringReturn: raw.endsWith("$") };
}

/** Members and indexes behind a node. */
function readChain(reader: TokenReader, node: Expression): Expression {
  // The count goes up after each link that was read; a node with nothing behind it adds nothing.
  for (; ; lengthenChain(reader))
    if (reader.take(".")) node = readMember(reader, node);
    else if (reader.take("(")) node = { type: "call", target: node, args: readList(reader) };
    else return node;
}

/** Arguments up to the closing parenthesis; the opening one has been taken. */
export function readList(reader: TokenReader): Argument[] {
  if (reader.take(")")) return [];
  const args = [readArgument(reader)];
  while (reader.take(",")) args.push(readArgument(reader));
  reader.expect(")");
  return args;
}

export function readArgument(reader: TokenReader): Argument {
  // Nothing is consumed here, so f(a, , b) gives three arguments with the middle one omitted, and
  // f(a,) gives two.
  if (reader.is(",") || reader.is(")")) return { type: "omitted" };
  // Looks one token ahead before it takes anything: a := 1 names an argument, but a = 1 is a
  // comparison and belongs to readExpression.
  if (reader.current.t !== "name" || reader.next.t !== "op" || reader.next.v !== ":=")
    return readExpression(reader);
  const name = reader.identifier();
  reader.expect(":=");
  return { type: "namedArgument", name, value: readExpression(reader) };
}

const libraries = new Set(["excel", "word", "scripting", "vba"]);

/** A type's name, which a library or a module of the project may qualify. */
export function readType(reader: TokenReader): string {
  const name = reader.identifier();
  if (name === "decimal")
    reader.fail("Decimal is a Variant subtype; use CDec instead of an As Decimal declaration");
  if (!reader.take(".")) return name;
  // Names are compared in lower case, as both the fixed set and the project's modules are kept
  // that way.
  if (!libraries.has(name) && !reader.typeNamespaces.has(name))
    reader.fail("This qualified VBA type library is not implemented");
  return `${name}.${reader.identifier()}`;
}

/** The bounds of an array, up to the closing parenthesis. An array that grows has none. */
export function readBounds(reader: TokenReader): Bound[] {
  if (reader.take(")")) return [];
  const bounds: Bound[] = [];
  do {
    // The word to is no operator, so the first expression ends before it. (5) gives an upper bound
    // alone, (1 To 5) gives both.
    const first = readExpression(reader);
    bounds.push(
      reader.take("to") ? { lower: first, upper: readExpression(reader) } : { upper: first },
    );
    // Tested after the push, so eight dimensions pass and the ninth fails.
    if (bounds.length > mostDimensions) reader.fail("VBA arrays support up to eight dimensions");
  } while (reader.take(","));
  reader.expect(")");
  return bounds;
}
