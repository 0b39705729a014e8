// Reads what begins with no keyword: `total = 5`, `Show total`, `list.Add 1, "a"`.
//
// `Show -1` hands over -1 and doesn't subtract. So such a statement begins with a chain of
// names, members and indexes. Where no equals sign follows, the rest are arguments, and
// brackets at the end of the chain belonged to the first of them: `Show (1), 2`.

import {
  lengthenChain,
  readArgument,
  readExpression,
  readList,
  readMember,
  readName,
} from "./expressions";
import type { Argument, Expression } from "./syntax-tree";
import type { StatementNode } from "./statements";
import type { TokenReader } from "./token-reader";

export function readCallOrAssignment(reader: TokenReader): StatementNode {
  const explicitCall = reader.take("call");
  const objectAssignment = !explicitCall && reader.take("set");
  if (!explicitCall && !objectAssignment) reader.take("let");
  const { target, callee, brackets } = readTarget(reader);
  if (reader.take("="))
    return { type: "assign", target, value: readExpression(reader), objectAssignment };
  if (endsCall(reader)) return { type: "invoke", target, args: [], explicitCall };
  if (!callee) return { type: "invoke", target, args: readArguments(reader), explicitCall };
  reader.position = brackets;
  return { type: "invoke", target: callee, args: readArguments(reader), explicitCall };
}

/** A chain; when it ends in brackets, also what stands before them, and where they open. */
type Target = { target: Expression; callee?: Expression; brackets: number };

function readTarget(reader: TokenReader): Target {
  if (!reader.is(".") && reader.current.t !== "name") reader.fail("Expected an expression");
  let target: Expression = reader.take(".")
    ? readMember(reader, { type: "with" })
    : readName(reader);
  let callee: Expression | undefined;
  let brackets = 0;
  reader.chainLength = 0;
  for (; ; lengthenChain(reader))
    if (reader.is("(")) {
      brackets = reader.position++;
      callee = target;
      target = { type: "call", target, args: readList(reader) };
    } else if (reader.is(".") && !beginsArgument(reader)) {
      reader.position++;
      callee = undefined;
      target = readMember(reader, target);
    } else return callee ? { target, callee, brackets } : { target, brackets };
}

/** Inside With, `Debug.Print .Name` shows the name of the With block's object. */
function beginsArgument({ current, withDepth }: TokenReader): boolean {
  return withDepth > 0 && current.blank;
}

function endsCall(reader: TokenReader): boolean {
  return reader.isAtEnd || reader.is("else");
}

function readArguments(reader: TokenReader): Argument[] {
  const args: Argument[] = [];
  do args.push(endsCall(reader) ? { type: "omitted" } : readArgument(reader));
  while (reader.take(","));
  return args;
}
