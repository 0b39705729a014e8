// Functions that turn one kind of value into another.

import { kindValue } from "../evaluate/kinds";
import { variantArgument } from "../evaluate/scalar";
import { cloneVbaValue } from "../objects/vba-array";
import { vbaCVErr, vbaErrorText } from "../values/error-values";
import { VbaError, vbaErrorDescription } from "../values/failures";
import { longNumber } from "../values/numbers";
import { text, truth } from "../values/text";
import { isVbaErrorValue, isVbaNull, type VbaValue } from "../values/vba-value";
import type { BuiltinTable, ValueFunction } from "./builtin-function";
import { vbaRadix, vbaStr } from "./number-texts";
import { vbaVal } from "./val";

/** An error value counts as its code. */
function toKind(kind: string): ValueFunction {
  return {
    takes: "expression",
    // The code is wrapped as a Long and then converted like any other number, so an error value
    // with code 2042 goes to CDbl as 2042.
    compute: ({ session, values: [value] }) =>
      kindValue(session, isVbaErrorValue(value) ? longNumber(value.code) : value, kind),
  };
}

export const conversionFunctions: BuiltinTable = {
  cstr: {
    takes: "expression",
    // Error values take a path of their own, before text sees them.
    compute: ({ values: [value] }) => (isVbaErrorValue(value) ? vbaErrorText(value) : text(value)),
  },
  cbool: { takes: "expression", compute: ({ values: [value] }) => toBoolean(value) },
  cbyte: toKind("byte"),
  cint: toKind("integer"),
  clng: toKind("long"),
  clnglng: toKind("longlong"),
  csng: toKind("single"),
  cdbl: toKind("double"),
  ccur: toKind("currency"),
  cdec: toKind("decimal"),
  cdate: {
    takes: "expression",
    // Unlike the rows made by toKind, this one hands an error value on as it is, not as its code.
    compute: ({ session, values: [value] }) => kindValue(session, value, "date"),
  },
  cvar: {
    takes: "expression",
    // The row evaluates its own argument, so the count is checked beforehand and the node is sure
    // to be there.
    evaluate: ({ session, frame, nodes: [node] }) =>
      cloneVbaValue(variantArgument(session, node!, frame)),
  },
  cverr: { takes: "expression", compute: ({ values: [value] }) => vbaCVErr(value) },
  error: {
    takes: "errornumber",
    dollar: true,
    // The number is rounded first, a half to the even one: 10.5 asks for the description of error
    // 10.
    compute: (call) => vbaErrorDescription(call.whole(0)),
  },
  str: { takes: "number", dollar: true, compute: ({ values: [value] }) => vbaStr(value) },
  val: { takes: "string", compute: (call) => vbaVal(call.text(0)) },
  hex: { takes: "number", dollar: true, compute: ({ values: [value] }) => vbaRadix(value, 16) },
  oct: { takes: "number", dollar: true, compute: ({ values: [value] }) => vbaRadix(value, 8) },
};

function toBoolean(value: VbaValue): boolean {
  // Null is neither true nor false: error 94, invalid use of Null.
  if (isVbaNull(value)) throw new VbaError(94);
  // An error value is true unless its code is 0; truth decides for the rest.
  return isVbaErrorValue(value) ? value.code !== 0 : truth(value);
}
