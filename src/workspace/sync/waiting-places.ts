// Entries that can't be brought together now, while all others go on as if sync had nothing to
// do with these. Files that are open in a tab stay where they are: when the server has moved one,
// or a folder around it, the places of both sides wait for the tab to close. So do files that
// somebody is writing, names that not every computer can hold, what would have to change where
// this user may change nothing, and whatever else only its user can settle.

import type { SyncIssue } from "../../core/model/connection-view";
import { isAtOrBelow } from "../sync-rules";
import { isTooLongHere } from "./name-length";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

export class WaitingPlaces {
  readonly issues: SyncIssue[];
  readonly #places: Set<string>;

  /** With `before`, all that waited there waits here, too. */
  constructor(before?: WaitingPlaces) {
    this.issues = [...(before?.issues ?? [])];
    this.#places = new Set(before && before.#places);
  }

  get isEmpty(): boolean {
    return this.#places.size === 0;
  }

  /** Whether a path is one of the places, or lies in one. */
  has(path: string): boolean {
    if (this.isEmpty) return false;
    for (const place of this.#places) if (isAtOrBelow(path, place)) return true;
    return false;
  }

  /** Whether one of the places lies in a folder. */
  isIn(folder: string): boolean {
    for (const place of this.#places) if (isAtOrBelow(place, folder)) return true;
    return false;
  }

  /** For what belongs together: where one place waits, all do. */
  join(places: readonly string[]): boolean {
    const others = places.filter((place) => !this.has(place));
    if (others.length === 0 || others.length === places.length) return false;
    this.add(others);
    return true;
  }

  add(places: readonly string[]): void {
    for (const place of places) this.#places.add(place);
  }

  /** The sentence says what is wrong with the entry, and how that is settled. */
  addInDoubt(path: string, error: string, others: readonly string[] = []): void {
    if (!this.issues.some((issue) => issue.path === path)) this.issues.push({ path, error });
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
    if (!this.issues.some(({ path }) => path === closed)) this.issues.push({ path: closed, error });
    this.add(places);
  }

  addTooLong(path: string): void {
    this.addInDoubt(path, "This name is too long for this computer. Shorten it on the server.");
  }
}

/** A file that the server has given such a name stays here under its earlier one. */
export function passByLongNames(client: WorkspaceSync, sides: BothSides): void {
  const { waiting, modeFor } = client;
  const isMeant = (path: string) => isTooLongHere(path) && modeFor(path) === "two-way";
  const long = [...sides.remote.keys()].filter(isMeant);
  for (const path of long) waiting.addTooLong(path);
  if (long.length > 0) hideWaiting(client, sides);
}

/** Takes what waits out of the sight of the steps that follow. */
export function hideWaiting(
  { waiting, memory }: WorkspaceSync,
  { local, remote }: BothSides,
): void {
  if (waiting.isEmpty) return;
  // A file that was moved into such a place, or out of it, on either side, waits at both ends.
  const moves = [...memory.localOperations].flatMap(([source, { destination }]) =>
    destination === null ? [] : [[source, destination]],
  );
  const places = new Map([...remote.values()].map(({ id, path }) => [id, path]));
  for (const [path, { id }] of memory.files) {
    const there = places.get(id);
    if (there !== undefined && there !== path) moves.push([path, there]);
  }
  while (moves.some((ends) => waiting.join(ends)));
  for (const files of [local, remote])
    for (const path of [...files.keys()]) if (waiting.has(path)) files.delete(path);
}
