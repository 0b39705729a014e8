// Functions of texts. Positions and lengths count 16-bit code units.

import { lengthVariantExpression } from "../evaluate/variant-expression";
import { evaluate } from "../evaluate/evaluate";
import { called, scalar } from "../evaluate/scalar";
import { coerceNumeric } from "../values/conversions";
import { VbaError, vbaFailure } from "../values/failures";
import {
  isObjectValue,
  isVbaNull,
  isVbaNumeric,
  VBA_NULL,
  type VbaValue,
} from "../values/vba-value";
import type { BuiltinCall, BuiltinTable, OwnCall, ValueFunction } from "./builtin-function";
import { vbaLength } from "./length";
import { compareStrings, findText, replaceText } from "./search-text";

const longestText = 100_000;

/** Gives Null for a Null text. */
function ofText(change: (text: string) => string): ValueFunction {
  return {
    takes: "string",
    dollar: true,
    compute: (call) => (isVbaNull(call.values[0]) ? VBA_NULL : change(call.text(0))),
  };
}

export const textFunctions: BuiltinTable = {
  len: { takes: "expression", gives: "long", evaluate: (call) => length(call, false) },
  lenb: { takes: "expression", gives: "long", evaluate: (call) => length(call, true) },
  ucase: ofText((text) => text.toUpperCase()),
  lcase: ofText((text) => text.toLowerCase()),
  trim: ofText((text) => trimmedEnd(text).replace(/^ +/, "")),
  ltrim: ofText((text) => text.replace(/^ +/, "")),
  rtrim: ofText(trimmedEnd),
  left: {
    takes: "string length",
    dollar: true,
    compute: (call) => cut(call, (text, length) => text.slice(0, length)),
  },
  right: {
    takes: "string length",
    dollar: true,
    // Without the lower bound, a length beyond the text would give a negative start, which `slice`
    // counts from the end: 5 characters of "abc" would come out as "bc".
    compute: (call) => cut(call, (text, length) => text.slice(Math.max(0, text.length - length))),
  },
  mid: { takes: "string start ? length", dollar: true, compute: middle },
  space: { takes: "number", dollar: true, compute: (call) => " ".repeat(repetitions(call)) },
  string: { takes: "number character", dollar: true, compute: repeated },
  asc: { takes: "string", positional: true, needsArgument: true, gives: "integer", compute: asc },
  ascw: { takes: "string", positional: true, needsArgument: true, gives: "integer", compute: ascW },
  chr: { takes: "charcode", dollar: true, compute: (call) => character(call.whole(0), 0, 127) },
  chrw: {
    takes: "charcode",
    dollar: true,
    // Negative codes are what AscW gives above 32,767. `String.fromCharCode` keeps the low 16
    // bits, so -1 and 65,535 give the same character.
    compute: (call) => character(call.whole(0), -32_768, 65_535),
  },
  strreverse: {
    takes: "expression",
    positional: true,
    needsArgument: true,
    compute: (call) => call.text(0).split("").reverse().join(""),
  },
  instr: {
    takes: "? start string1 string2 compare",
    needsArgument: true,
    gives: "long",
    compute: position,
  },
  instrrev: {
    takes: "stringcheck stringmatch ? start compare",
    needsArgument: true,
    gives: "long",
    compute: lastPosition,
  },
  strcomp: {
    takes: "string1 string2 ? compare",
    needsArgument: true,
    gives: "integer",
    compute: comparison,
  },
  replace: {
    takes: "expression find replace ? start count compare",
    needsArgument: true,
    compute: (call) =>
      replaceText(call.text(0), call.text(1), call.text(2), {
        start: call.whole(3, 1),
        count: call.whole(4, -1),
        mode: call.compareMode(5),
        charge: call.charge,
      }),
  },
};

/** Of blanks alone, and not of other white space. */
function trimmedEnd(text: string): string {
  // Before the first character the lookup gives undefined, which ends the loop for a text of
  // blanks alone or an empty one.
  let end = text.length;
  while (text[end - 1] === " ") end--;
  return text.slice(0, end);
}

/** Typed numbers have the size of their type, everything else the length of its text. */
function length({ session, frame, nodes: [node] }: OwnCall, bytes: boolean): VbaValue {
  // Evaluates its argument itself, because the answer depends on the expression as well as on its
  // value. Whether the value is an object has to be asked before `scalar` is applied to it.
  const value = called(session, evaluate(session, node!, frame), frame);
  const variant = isObjectValue(value) || lengthVariantExpression(session, node!, frame);
  return vbaLength(scalar(session, value, frame), { variant, bytes });
}

/**
 * Error 94 is Invalid use of Null. It applies to arguments such as lengths and positions, whereas
 * a Null text usually gives Null.
 */
function refuseNull(values: readonly VbaValue[]): void {
  if (values.some(isVbaNull)) throw new VbaError(94);
}

/**
 * Shared by Left and Right, which differ only in `part`. The length is checked first, so a Null
 * length fails even when the text is Null as well. A length beyond the text is allowed and gives
 * all of it.
 */
function cut(call: BuiltinCall, part: (text: string, length: number) => string): VbaValue {
  refuseNull(call.values.slice(1));
  if (isVbaNull(call.values[0])) return VBA_NULL;
  const text = call.text(0);
  const wanted = call.whole(1);
  if (wanted < 0) throw vbaFailure("Invalid string length.");
  return part(text, wanted);
}

function middle(call: BuiltinCall): VbaValue {
  refuseNull(call.values.slice(1));
  if (isVbaNull(call.values[0])) return VBA_NULL;
  const text = call.text(0);
  const start = call.whole(1);
  // Without a length, the length of the whole text is enough to reach its end from any start, as
  // `slice` stops there.
  const wanted = call.count > 2 ? call.whole(2) : text.length;
  if (start < 1 || wanted < 0) throw vbaFailure("Invalid Mid position.");
  // Mid of "hello" from 2 with length 3 is `slice(1, 4)`, or "ell". A start behind the end gives
  // an empty text.
  return text.slice(start - 1, start - 1 + wanted);
}

/**
 * Used by Space and String. The bound has to be checked before `repeat` builds the text.
 */
function repetitions(call: BuiltinCall): number {
  const count = call.whole(0);
  if (count < 0 || count > longestText) throw vbaFailure("Invalid VBA string length.");
  return count;
}

function repeated(call: BuiltinCall): VbaValue {
  if (call.values.some(isVbaNull)) return VBA_NULL;
  const count = repetitions(call);
  const filling = call.values[1];
  // Of a text, only the first character is repeated, and an empty text gives an empty result.
  if (typeof filling !== "number" && !isVbaNumeric(filling))
    return call.text(1).slice(0, 1).repeat(count);
  // A number is taken as a character code modulo 256, so 321 gives 65, an "A". Negative codes are
  // refused first, because their remainder would be negative.
  const code = coerceNumeric("long", filling).value;
  if (code < 0) throw new VbaError(5);
  if (code % 256 > 127)
    throw vbaFailure(
      "Locale-specific String character code-page conversion is not implemented yet.",
    );
  return String.fromCharCode(code % 256).repeat(count);
}

// --- Characters -----------------------------------------------------------------

function firstCode(call: BuiltinCall): number {
  // Shared by Asc and AscW, and neither has a code to give for an empty text.
  const text = call.text(0);
  if (text === "") throw vbaFailure("Asc needs a character.");
  return text.charCodeAt(0);
}

function asc(call: BuiltinCall): number {
  const code = firstCode(call);
  if (code > 127) throw vbaFailure("Non-ASCII Asc code-page behavior is not implemented yet.");
  return code;
}

/** An Integer holds no code above 32,767. */
function ascW(call: BuiltinCall): number {
  const code = firstCode(call);
  // Takes off 65,536 so that the 16 bits read as a signed number: 65,535 becomes -1.
  return code > 32_767 ? code - 65_536 : code;
}

function character(code: number, least: number, most: number): string {
  if (code < least || code > most)
    throw vbaFailure("Character code is outside the supported range.");
  return String.fromCharCode(code);
}

// --- Searches -------------------------------------------------------------------

/** With two arguments, the start has been left out. */
function position(call: BuiltinCall): VbaValue {
  // The place of the first text among the arguments. The compare mode stays at 3 in either case,
  // so it can only be given together with a start.
  const first = call.count > 2 ? 1 : 0;
  // Error 450 is a wrong number of arguments. It covers texts that were left out between commas as
  // well.
  if (!call.isGiven(first) || !call.isGiven(first + 1)) throw new VbaError(450);
  // A Null start or compare mode is an error, and this is checked before a Null text may give
  // Null.
  if (first > 0) refuseNull([call.values[0], call.values[3]]);
  if (isVbaNull(call.values[first]) || isVbaNull(call.values[first + 1])) return VBA_NULL;
  const start = first > 0 ? call.whole(0, 1) : 1;
  return findText(call.text(first), call.text(first + 1), start, call.compareMode(3));
}

/** Option Compare doesn't count here. */
function lastPosition(call: BuiltinCall): VbaValue {
  refuseNull(call.values.slice(2));
  if (isVbaNull(call.values[0]) || isVbaNull(call.values[1])) return VBA_NULL;
  // A start of -1 stands for the end of the text, and the explicit 0 makes the comparison exact
  // unless a mode is given.
  return findText(call.text(0), call.text(1), call.whole(2, -1), call.compareMode(3, 0), true);
}

function comparison(call: BuiltinCall): VbaValue {
  refuseNull(call.values.slice(2));
  if (isVbaNull(call.values[0]) || isVbaNull(call.values[1])) return VBA_NULL;
  // The order is that of the character codes: "a" comes after "B" in mode 0, but before it in mode
  // 1, where both are in lower case.
  const [one, other] = compareStrings(call.text(0), call.text(1), call.compareMode(2));
  if (one === other) return 0;
  return one < other ? -1 : 1;
}
