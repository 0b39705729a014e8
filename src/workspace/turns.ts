// Work on many files in the main process, which also answers the window: it goes on in
// short pieces, and between two of them everything else has its turn.

import { setImmediate as othersTurn } from "node:timers/promises";
import type { Check } from "../core/services/workspace";

const longestPiece = 12; // ms

/**
 * Gives a function to wait for after each small step. Mostly it returns at once. What may
 * have changed while others had their turn is checked after it. Some systems take a
 * microsecond to tell the time: where steps are as short, it is asked for only after `steps`.
 */
export function takeTurns(check?: Check, steps = 1): () => Promise<void> | undefined {
  let since = performance.now();
  let left = steps;
  async function pause() {
    await othersTurn();
    await check?.();
    since = performance.now();
  }
  return () => {
    left -= 1;
    if (left > 0) return undefined;
    left = steps;
    return performance.now() - since < longestPiece ? undefined : pause();
  };
}
