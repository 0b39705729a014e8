// Reads what Dim, Const and ReDim declare.

import { readBounds, readExpression, readMember, readName, readType } from "./expressions";
import type { Bound, Declaration, DeclaredItem, Expression, RedimItem } from "./syntax-tree";
import type { TokenReader } from "./token-reader";

/**
 * The loop reads before it looks for a comma, so the list holds at least one item. Dim, Static,
 * Const and module variables come through here, and the caller checks what ends the statement.
 */
export function readDeclaration(reader: TokenReader, constant: boolean): Declaration {
  const items: DeclaredItem[] = [];
  do items.push(readItem(reader, constant));
  while (reader.take(","));
  return { type: "dim", constant, items };
}

function readItem(reader: TokenReader, constant: boolean): DeclaredItem {
  const item: { -readonly [Field in keyof DeclaredItem]: DeclaredItem[Field] } = reader.typedName();
  if (reader.take("(")) {
    if (constant) reader.fail("A constant cannot be an array");
    item.bounds = readBounds(reader);
  }
  if (reader.take("as")) {
    // Until As is read, a kind can only come from a character behind the name, so this has to run
    // before readType overwrites it.
    refuseTwoTypes(reader, item.kind);
    item.autoNew = reader.take("new");
    if (constant && item.autoNew) reader.fail("As New requires an object variable");
    item.kind = readType(reader);
  }
  if (reader.take("=")) {
    if (!constant) reader.fail("Assign Dim variables in a separate statement");
    item.value = readExpression(reader);
  } else if (constant) reader.fail("A constant needs a value");
  return item;
}

export function refuseTwoTypes(reader: TokenReader, kind: string | undefined): void {
  if (kind) reader.fail("Type-declaration character cannot be combined with As");
}

export function readRedimItem(reader: TokenReader): RedimItem {
  let target = reader.take(".") ? readMember(reader, { type: "with" }) : readName(reader);
  // Only a point behind the closing parenthesis tells an index from bounds. In r(2).items(1 To n)
  // the first round turns (2) into a call on r, the second takes .items and returns 1 To n as the
  // bounds.
  for (;;) {
    while (reader.take(".")) target = readMember(reader, target);
    reader.expect("(");
    const bounds = readBounds(reader);
    if (!reader.is(".")) {
      if (bounds.length === 0) reader.fail("ReDim needs bounds");
      return reader.take("as") ? { target, bounds, kind: readType(reader) } : { target, bounds };
    }
    target = { type: "call", target, args: selectors(reader, bounds) };
  }
}

/** What looked like bounds was the index of an element, whose field is an array. */
function selectors(reader: TokenReader, bounds: readonly Bound[]): Expression[] {
  // A bound written without To has no lower, so r(2).items(3) passes and r(1 To 2).items(3) fails.
  if (bounds.some(({ lower }) => lower))
    reader.fail("Array-element selectors cannot contain To bounds");
  return bounds.map(({ upper }) => upper);
}
