// What refuses an edit speaks to people. To macros it is error 1004 with the same words,
// unless it has to end the run.

import { VbaError } from "../runtime/values/failures";

/** Limits have a code, and pass. So does a failure whose words match `fatal`. */
export function withMacroErrors<Result>(fatal: RegExp | undefined, work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    if (!isRefusal(error) || fatal?.test(error.message)) throw error;
    throw new VbaError(1004, error.message);
  }
}

/** Exceptions of the language itself are faults of this program. */
export function isRefusal(error: unknown): error is Error {
  const isOther = [VbaError, TypeError, RangeError].some((kind) => error instanceof kind);
  return error instanceof Error && !("code" in error) && !isOther;
}
