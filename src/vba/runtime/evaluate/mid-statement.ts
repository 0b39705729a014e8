// The Mid statement: `Mid(text, start, length) = replacement` writes into a text.

import type { Argument, CallNode } from "../../language/syntax-tree";
import type { VbaBinding } from "../binding";
import type { SessionState, VbaFrame } from "../session-state";
import { coerceNumeric } from "../values/conversions";
import { recoverableVbaError, vbaCompileError, VbaError, vbaFailure } from "../values/failures";
import { text } from "../values/text";
import { lvalue } from "./assignment-target";
import { variableOf } from "./find-cell";
import { isVariantKind } from "./kinds";
import { procedureNamed } from "./meaning";
import { plain } from "./scalar";

export function midStatementBinding(
  session: SessionState,
  { target, args }: CallNode,
  frame: VbaFrame,
  set: boolean,
): VbaBinding {
  if (set || target.type !== "name") throw vbaCompileError("Invalid Mid statement assignment.");
  const isPositional = ({ type }: Argument) => type !== "omitted" && type !== "namedArgument";
  if (args.length < 2 || args.length > 3 || !args.every(isPositional))
    throw vbaCompileError(
      "Mid statement requires positional string-variable, start and optional length arguments.",
    );
  const cell = textCell(session, args[0]!, frame);
  const current = text(cell.get());
  const [start, length] = args
    .slice(1)
    .map((node) => coerceNumeric("long", plain(session, node, frame)).value);
  return {
    peek: () => undefined,
    get: () => {
      throw vbaCompileError("Mid statement is not a variable.");
    },
    set: (value) => cell.set(replaceVbaMid(current, start!, length, text(value))),
  };
}

function textCell(session: SessionState, node: Argument, frame: VbaFrame): VbaBinding {
  if (isOwnProperty(session, node, frame)) throw noProperty();
  const cell = targetCell(session, node, frame);
  if (!cell.storage && !cell.isArray) throw noProperty();
  if (cell.kind !== "string" && !isVariantKind(cell.kind)) throw noTextVariable();
  return cell;
}

function isOwnProperty(session: SessionState, node: Argument, frame: VbaFrame): boolean {
  if (node.type !== "name" || variableOf(session, frame, node)) return false;
  return procedureNamed(session, frame.module, node.name, "let") !== undefined;
}

/** To be thrown. */
function noProperty(): Error {
  return vbaFailure(
    "Mid assignment to this property is not implemented yet; use a String variable.",
  );
}

/** To be thrown. */
function noTextVariable(): Error {
  return vbaCompileError("Mid statement requires a String or Variant variable.");
}

function targetCell(session: SessionState, node: Argument, frame: VbaFrame): VbaBinding {
  try {
    if (node.type !== "omitted" && node.type !== "namedArgument")
      return lvalue(session, node, frame, { set: true });
  } catch (error) {
    if (!recoverableVbaError(error, "")) throw error;
  }
  throw noTextVariable();
}

/** As many characters as the replacement, the length and the text have, from `start` on. */
function replaceVbaMid(
  current: string,
  start: number,
  length: number | undefined,
  replacement: string,
): string {
  if (start < 1 || start > current.length || (length ?? 0) < 0) throw new VbaError(5);
  const room = current.length - start + 1;
  const written = replacement.slice(0, Math.min(room, length ?? room));
  return current.slice(0, start - 1) + written + current.slice(start - 1 + written.length);
}
