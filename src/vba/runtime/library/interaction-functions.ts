// Messages, choices between values, and calls by name.

import { checkMessageCount } from "../evaluate/debug-print";
import { scalar, variantArgument } from "../evaluate/scalar";
import { callByName } from "../objects/call-by-name";
import { cloneVbaValue } from "../objects/vba-array";
import { newInstance } from "../objects/vba-instance";
import { coerceNumeric } from "../values/conversions";
import { VbaError, vbaFailure } from "../values/failures";
import { text, truth } from "../values/text";
import { VBA_NULL, type VbaValue } from "../values/vba-value";
import type { BuiltinCall, BuiltinTable, OwnCall } from "./builtin-function";

const longestMessage = 2_000;
const longestTitle = 100;

export const interactionFunctions: BuiltinTable = {
  msgbox: {
    takes: "? prompt buttons title helpfile context",
    repeats: true, // counts them itself
    gives: "integer",
    compute: showMessage,
  },
  iif: {
    takes: "expression truepart falsepart",
    evaluate: (call) => {
      const [condition, whenTrue, whenFalse] = variants(call);
      return cloneVbaValue(isTrue(call, condition) ? whenTrue : whenFalse);
    },
  },
  choose: { takes: "index ? choice", positional: true, repeats: true, evaluate: choose },
  switch: { takes: "? condition value", positional: true, repeats: true, evaluate: firstTrue },
  createobject: {
    takes: "class ? servername",
    evaluate: ({ session, frame, nodes }) => {
      const [name, server] = nodes.map((node) =>
        node ? text(scalar(session, variantArgument(session, node, frame), frame)) : "",
      );
      if (name!.toLowerCase() !== "scripting.dictionary" || server)
        throw vbaFailure(
          "External VBA automation is not implemented; only the internal Scripting.Dictionary is supported.",
        );
      return newInstance(session, "scripting.dictionary", frame);
    },
  },
  callbyname: {
    takes: "object procname calltype ? args",
    positional: true,
    repeats: true,
    evaluate: ({ session, frame, nodes }) => callByName(session, nodes, frame),
  },
  rgb: { takes: "? red green blue", repeats: true, gives: "long", compute: colour },
};

/** There is nobody to answer, so only the OK button can be pressed. */
function showMessage(call: BuiltinCall): number {
  if (call.count === 0 || call.count > 3 || (call.whole(1, 0) & 15) !== 0)
    throw vbaFailure("MsgBox requires a prompt; interactive choices are not implemented yet.");
  const { session } = call;
  checkMessageCount(session);
  session.messages.push({
    text: call.text(0).slice(0, longestMessage),
    title: call.text(2).slice(0, longestTitle),
  });
  return 1;
}

function colour(call: BuiltinCall): number {
  const parts = call.values.map((_, place) => call.whole(place));
  if (parts.length !== 3 || parts.some((part) => part < 0 || part > 255))
    throw vbaFailure("RGB needs three numbers from 0 to 255.");
  return parts[0]! + parts[1]! * 256 + parts[2]! * 65_536;
}

// --- Choices --------------------------------------------------------------------

/** All of them are evaluated, whichever is chosen. */
function variants({ session, frame, nodes }: OwnCall): VbaValue[] {
  return nodes.map((node) => {
    if (!node) throw new VbaError(449);
    return variantArgument(session, node, frame);
  });
}

function isTrue({ session, frame }: OwnCall, condition: VbaValue): boolean {
  return truth(scalar(session, condition, frame));
}

function choose(call: OwnCall): VbaValue {
  const [index, ...choices] = variants(call);
  const single = coerceNumeric("single", scalar(call.session, index, call.frame));
  const place = coerceNumeric("integer", single).value;
  return place < 1 || place > choices.length ? VBA_NULL : cloneVbaValue(choices[place - 1]);
}

function firstTrue(call: OwnCall): VbaValue {
  if (call.nodes.length % 2 !== 0) throw new VbaError(5);
  const values = variants(call);
  for (let at = 0; at < values.length; at += 2)
    if (isTrue(call, values[at])) return cloneVbaValue(values[at + 1]);
  return VBA_NULL;
}
