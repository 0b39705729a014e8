// The Like operator, and how texts are prepared for a comparison.

import { notBuilt } from "../not-built";

/** `tick` is called at every step, so that the caller can bound the work. */
export type LikeOptions = { compareText?: boolean; tick?: () => void };

export function vbaLike(_source: string, _pattern: string, _options: LikeOptions = {}): boolean {
  return notBuilt("Like");
}
