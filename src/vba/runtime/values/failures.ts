// What can go wrong in a macro, and who may know. A `VbaError` has a number, and On
// Error sees it. A `VbaFatal` ends the run: a limit was reached, or the code is none
// that this runtime runs. A `VbaFailure` is known by its sentence, which tells what it
// becomes; so is any other error of our own that comes up from below. Exceptions of the
// language itself are faults of this program, and never pass as a macro's error.

import { VbaError } from "../../../functions/vba-errors";

export { VbaError, vbaErrorDescription } from "../../../functions/vba-errors";

type FatalCode = "VBA_LIMIT" | "VBA_COMPILE" | "VBA_TERMINATE";

export class VbaFatal extends Error {
  constructor(
    message: string,
    readonly code: FatalCode,
  ) {
    super(message);
  }
}

class VbaFailure extends Error {
  constructor(
    message: string,
    /** What happened, without any name from the macro. */
    readonly words: string,
  ) {
    super(message);
  }
}

/** Whether the macro is at fault, or what it works on, and not this program. */
export function isMacroFailure(error: unknown): boolean {
  return [VbaError, VbaFailure, VbaFatal].some((kind) => error instanceof kind);
}

/** The code is none that this runtime runs. To be thrown. */
export function vbaCompileError(message: string): VbaFatal {
  return new VbaFatal(message, "VBA_COMPILE");
}

/** A limit of the run was reached. To be thrown. */
export function vbaLimitError(message: string): VbaFatal {
  return new VbaFatal(message, "VBA_LIMIT");
}

/**
 * A failure with a sentence of its own. A name that the macro's author chose stands
 * apart: `Object required for limit` is about an object and not about a limit. To be thrown.
 */
export function vbaFailure(sentence: string, name = "", rest = ""): VbaFailure {
  return new VbaFailure(sentence + name + rest, sentence + rest);
}

/** A name stands for nothing: recorders write objects that aren't there. To be thrown. */
export function objectRequired(member: string): VbaError {
  return new VbaError(424, `Object required for ${member}`);
}

/** The sentences that end a run, by their words. */
const fatalWords =
  /not implemented|unsupported|not supported|cannot be assigned in Tamwick|limit|exceeds|too many|not defined|duplicate|unknown VBA|nesting|complex|maximum call stack/i;

/** The first that matches tells the number of a sentence; any other is number 5. */
const numbersByWords: readonly (readonly [RegExp, number])[] = [
  [/division by zero/i, 11],
  [/overflow/i, 6],
  [/type mismatch|finite number|Boolean value/i, 13],
  [/index|bounds|dimensions/i, 9],
  [/object required/i, 424],
  [/worksheet|range|cell/i, 1004],
];

const endsRun = [VbaFatal, TypeError, RangeError, ReferenceError, SyntaxError, URIError, EvalError];

/** The error that On Error sees, or nothing when the failure ends the run. */
export function recoverableVbaError(error: unknown, source: string): VbaError | undefined {
  if (error instanceof VbaError) return error;
  if (!(error instanceof Error) || endsRun.some((kind) => error instanceof kind)) return undefined;
  const words = error instanceof VbaFailure ? error.words : error.message;
  if (fatalWords.test(words)) return undefined;
  const number = numbersByWords.find(([pattern]) => pattern.test(words))?.[1] ?? 5;
  return new VbaError(number, error.message || "Macro failed.", source);
}
