// Functions of arrays.

import { longestText } from "../evaluate/kinds";
import { variantArgument } from "../evaluate/scalar";
import { VbaArray, vbaArrayOf } from "../objects/vba-array";
import { VbaError, vbaLimitError } from "../values/failures";
import { text } from "../values/text";
import { isVbaArray, type VbaValue } from "../values/vba-value";
import type { BuiltinCall, BuiltinTable, ValueFunction } from "./builtin-function";
import { splitText } from "./search-text";

/**
 * Holds the rows for building arrays, asking for their bounds, and turning text into arrays and
 * back. The row for array evaluates its own arguments, while the others get a BuiltinCall with
 * values that are already evaluated. Wrong arrays are reported as error 13 by the rows themselves.
 */
export const arrayFunctions: BuiltinTable = {
  array: {
    takes: "? values",
    positional: true,
    repeats: true,
    evaluate: ({ session, frame, callee, nodes }) => {
      // A place that was left out stays undefined, so the values behind it keep their positions.
      const values = nodes.map((node) => node && variantArgument(session, node, frame));
      return vbaArrayOf(values, callee.zeroBased ? 0 : frame.module.definition.optionBase);
    },
  },
  lbound: boundFunction(false),
  ubound: boundFunction(true),
  split: { takes: "expression ? delimiter limit compare", compute: split },
  join: { takes: "? sourcearray delimiter", compute: join },
};

/** A wrong number of arguments is a type mismatch here. */
function boundFunction(upper: boolean): ValueFunction {
  return {
    takes: "? arrayname dimension",
    repeats: true,
    gives: "long",
    compute: (call) => {
      const [array] = call.values;
      // The open-ended count lets a third argument through the general check, which would raise
      // 450, so that it fails here with 13.
      if (!isVbaArray(array) || call.count > 2) throw new VbaError(13);
      return array.bound(call.count > 1 ? call.whole(1) : 1, upper);
    },
  };
}

function split(call: BuiltinCall): VbaValue {
  const parts = splitText(call.text(0), call.isGiven(1) ? call.text(1) : " ", {
    limit: call.whole(2, -1),
    mode: call.compareMode(3),
    charge: call.charge,
  });
  let position = 0;
  // The callback ignores positions and hands out the parts in order, so it relies on being called
  // once for each element, from the lowest up.
  return VbaArray.filled([[0, parts.length - 1]], "string", () => parts[position++], text);
}

/** Stops as soon as the text is too long. */
function join(call: BuiltinCall): VbaValue {
  const [array] = call.values;
  // An array that has no bounds yet fails here too.
  if (!isVbaArray(array) || array.bounds?.length !== 1)
    throw new VbaError(13, "Join needs a one-dimensional array.");
  const delimiter = call.count > 1 ? call.text(1) : " ";
  const parts: string[] = [];
  // Starts one delimiter short, because the loop adds one for each element: a and b joined by two
  // characters count -2 + 3 + 3 = 4.
  let length = -delimiter.length;
  for (let position = 0; position < array.length; position++) {
    const part = text(array.valueAt(position));
    length += delimiter.length + part.length;
    if (length > longestText) throw vbaLimitError("VBA text exceeds 100,000 characters.");
    parts.push(part);
  }
  return parts.join(delimiter);
}
