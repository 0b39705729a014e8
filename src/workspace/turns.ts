// Work on many files in the main process, which also answers the window: it goes on in
// short pieces, and between two of them everything else has its turn.

import { setImmediate as othersTurn } from "node:timers/promises";

const longestPiece = 12; // ms

/** Gives a function to wait for after each small step. Mostly it returns at once. */
export function takeTurns(): () => Promise<void> | undefined {
  let since = performance.now();
  return () => {
    if (performance.now() - since < longestPiece) return undefined;
    return othersTurn().then(() => {
      since = performance.now();
    });
  };
}
