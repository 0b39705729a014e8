// Two names that differ only in letter case can't stand beside each other on every computer. What
// both sides have takes part in sync, and the other one waits for another name. New ones both wait, as
// either may be the one that the other side has.

import type { RunningCycle } from "./running-cycle";
import type { WaitingPlaces } from "./waiting-places";
import type { BothSides } from "./workspace-sync";

export class Spellings {
  readonly #known: ReadonlyMap<string, unknown>;
  readonly #waiting: WaitingPlaces;
  readonly #sentence: string;
  readonly #taken = new Map<string, string>();

  /** What is `known` by its path goes before the others. The `sentence` tells what is wrong. */
  constructor(known: ReadonlyMap<string, unknown>, waiting: WaitingPlaces, sentence: string) {
    this.#known = known;
    this.#waiting = waiting;
    this.#sentence = sentence;
  }

  /** False where it waits. Now and then that is the one which came before. */
  takes(path: string): boolean {
    const lower = path.toLowerCase();
    const other = this.#taken.get(lower);
    const isFirst = other === undefined || (this.#known.has(path) && !this.#known.has(other));
    if (isFirst) this.#taken.set(lower, path);
    if (other === undefined) return true;
    const [stays, waits] = isFirst ? [path, other] : [other, path];
    const wayOut = `The other one is “${stays}”. Rename one of them, and both are synced.`;
    const others = this.#known.has(stays) ? [] : [stays];
    this.#waiting.addInDoubt(waits, `${this.#sentence} ${wayOut}`, others);
    return isFirst;
  }
}

/** The same for a new name here and another one on the server. */
export function passByOtherSpellings(
  { waiting, memory, modeFor }: RunningCycle,
  { local, remote }: BothSides,
): void {
  const spellings = new Map([...remote.keys()].map((path) => [path.toLowerCase(), path]));
  for (const path of local.keys()) {
    const there = spellings.get(path.toLowerCase());
    // What both sides had goes away from here, or moves.
    if (there === undefined || remote.has(path) || memory.files.has(path)) continue;
    if (modeFor(path) === "off" || modeFor(there) === "off") continue;
    waiting.addInDoubt(
      path,
      `Local and remote names differ only by case: ${path}. Rename one of them, and both are synced.`,
      [there],
    );
  }
}
