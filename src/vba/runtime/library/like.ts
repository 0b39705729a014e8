// The Like operator, and how texts are prepared for a comparison.

import { notBuilt } from "../not-built";
import { VbaError, vbaFailure } from "../values/failures";

/** `tick` is called at every step, so that the caller can bound the work. */
export type LikeOptions = { compareText?: boolean; tick?: () => void };

export function vbaLike(_source: string, _pattern: string, _options: LikeOptions = {}): boolean {
  return notBuilt("Like");
}

/** Two texts, prepared for a comparison: mode 0 takes them as they are, 1 ignores case. */
export function compareStrings(one: string, other: string, mode = 0): [string, string] {
  if (mode === 0) return [one, other];
  if (mode !== 1) throw new VbaError(5);
  if (/[^\0-\x7f]/.test(one + other))
    throw vbaFailure("Locale-specific text collation is not implemented yet.");
  return [one.toLowerCase(), other.toLowerCase()];
}
