// The Err object: what the last trapped error was.

import type { Argument } from "../../language/syntax-tree";
import { orderedArguments } from "../evaluate/ordered-arguments";
import { plain } from "../evaluate/scalar";
import type { ErrState, SessionState, VbaFrame } from "../session-state";
import { coerceNumeric, numericNumber } from "../values/conversions";
import { VbaError } from "../values/failures";
import { text } from "../values/text";

export function clearErr(err: ErrState): void {
  Object.assign(err, { number: 0, description: "", source: "", helpfile: "", helpcontext: 0 });
}

const raiseArguments = ["number", "source", "description", "helpfile", "helpcontext"];

/** Err.Raise and Err.Clear. */
export function callErrMethod(
  session: SessionState,
  name: "raise" | "clear",
  args: readonly Argument[],
  frame: VbaFrame,
): undefined {
  if (name === "raise") return raise(session, args, frame);
  if (args.length > 0) throw new VbaError(450);
  clearErr(session.err);
}

function raise(session: SessionState, args: readonly Argument[], frame: VbaFrame): never {
  const order = orderedArguments(args, raiseArguments);
  if (order.length < 1 || order.length > raiseArguments.length) throw new VbaError(450);
  const [code, source, description, helpfile, helpcontext] = order.map(
    (node) => node && plain(session, node, frame),
  );
  const number = numericNumber(code);
  const isLong = Number.isInteger(number) && number >= -(2 ** 31) && number < 2 ** 31;
  if (!isLong || number === 0) throw new VbaError(5);
  throw new VbaError(
    number,
    description === undefined ? undefined : text(description),
    source === undefined ? frame.module.definition.name : text(source),
    { helpfile: text(helpfile), helpcontext: coerceNumeric("long", helpcontext).value },
  );
}
