// Entries that can't be brought together now, while all others go on as if sync had nothing to
// do with these. Files that are open in a tab stay where they are: when the server has moved one,
// or a folder around it, the places of both sides wait for the tab to close. So do files that
// somebody is writing, names that not every computer can hold, what would have to change where
// this user may change nothing, and whatever else only its user can settle.

import type { SyncIssue } from "../../core/model/connection-view";
import { isAtOrBelow } from "../sync-rules";
import { isTooLongHere } from "./name-length";
import { inWords } from "./one-entry";
import { finder } from "./remote-files";
import type { RunningCycle } from "./running-cycle";
import type { BothSides } from "./workspace-sync";

export class WaitingPlaces {
  readonly #places = new Set<string>();
  /** The places, and all folders around them. */
  readonly #around = new Set<string>();
  /** What is wrong, by path. */
  readonly #doubts = new Map<string, string>();
  /** Places that belong together, and don't wait yet. */
  readonly #tied = new Set<readonly string[]>();

  /** With `before`, all that waited there waits here, too. */
  constructor(before?: WaitingPlaces) {
    if (!before) return;
    this.#places = new Set(before.#places);
    this.#around = new Set(before.#around);
    this.#doubts = new Map(before.#doubts);
    this.#tied = new Set(before.#tied);
  }

  get isEmpty(): boolean {
    return this.#places.size === 0;
  }

  get issues(): SyncIssue[] {
    return [...this.#doubts].map(([path, error]) => ({ path, error }));
  }

  /** Whether a path is one of the places, or lies in one. */
  has(path: string): boolean {
    if (this.isEmpty) return false;
    for (const place of withFoldersAround(path)) if (this.#places.has(place)) return true;
    return false;
  }

  /** Whether one of the places is a folder, or lies in it. */
  isIn(folder: string): boolean {
    return this.#around.has(folder);
  }

  /** The places of each group belong together: as soon as one of them waits, all do. */
  tie(groups: readonly (readonly string[])[]): void {
    for (const group of groups) this.#tied.add(group);
    for (const group of groups) if (group.some((place) => this.has(place))) this.add(group);
  }

  add(places: readonly string[]): void {
    const left = [...places];
    for (let place = left.pop(); place !== undefined; place = left.pop()) {
      if (this.#places.has(place)) continue;
      this.#places.add(place);
      for (const folder of withFoldersAround(place)) this.#around.add(folder);
      for (const group of this.#tied)
        if (group.some((other) => isAtOrBelow(other, place!))) {
          this.#tied.delete(group);
          left.push(...group);
        }
    }
  }

  /** `why` is what failed, or a sentence: what is wrong with the entry, and how that is settled. */
  addInDoubt(path: string, why: unknown, others: readonly string[] = []): void {
    this.#tell(path, typeof why === "string" ? why : inWords(why).message);
    this.add([path, ...others]);
  }

  /** `opened` is where the file or folder is here. */
  addOpen(opened: string, places: readonly string[]): void {
    const error = "This was moved on the server. Close its tabs, and it moves here, too.";
    this.addInDoubt(opened, error, places);
  }

  /** `closed` is the folder that this user may not change. */
  addClosed(closed: string, places: readonly string[]): void {
    const error =
      "You may not change this folder. Change its access rights, and it is synced again.";
    this.#tell(closed, error);
    this.add(places);
  }

  addTooLong(path: string): void {
    this.addInDoubt(path, "This name is too long for this computer. Shorten it on the server.");
  }

  #tell(path: string, error: string) {
    if (!this.#doubts.has(path)) this.#doubts.set(path, error);
  }
}

/** "A/B", "A" and "" for "A/B": from the inside out. */
function* withFoldersAround(path: string): Generator<string> {
  yield path;
  for (let end = path.lastIndexOf("/"); end > 0; end = path.lastIndexOf("/", end - 1))
    yield path.slice(0, end);
  if (path) yield "";
}

/** A file that the server has given such a name stays here under its earlier one. */
export function passByLongNames({ waiting, modeFor }: RunningCycle, { remote }: BothSides): void {
  for (const path of remote.keys())
    if (isTooLongHere(path) && modeFor(path) === "two-way") waiting.addTooLong(path);
}

/** A file that was moved into a place that waits, or out of one, on either side, waits at both ends. */
export function tieMovedFiles(
  { waiting, memory }: RunningCycle,
  { remote }: Pick<BothSides, "remote">,
): void {
  const moves: [string, string][] = [];
  for (const [path, away] of memory.whereabouts()) if (away?.to) moves.push([path, away.to]);
  const find = finder({ remote });
  for (const [path, { id }] of memory.files) {
    const there = find(id, path)?.path;
    if (there !== undefined && there !== path) moves.push([path, there]);
  }
  waiting.tie(moves);
}
