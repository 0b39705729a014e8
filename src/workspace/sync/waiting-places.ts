// Files that are open in a tab stay where they are. When the server has moved one, or a folder
// around it, the places of both sides wait for the tab to close. So do those of names that are
// too long for this computer, until they are shorter, and what would have to change where this
// user may change nothing. The rest of the cycle goes on as if sync had nothing to do with them.

import type { SyncIssue } from "../../core/model/connection-view";
import { isAtOrBelow } from "../sync-rules";
import { isTooLongHere } from "./name-length";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

export class WaitingPlaces {
  readonly issues: SyncIssue[] = [];
  readonly #places = new Set<string>();

  /** Whether a path is one of the places, or lies in one. */
  has(path: string): boolean {
    if (this.#places.size === 0) return false;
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

  /** `opened` is where the file or folder is here. */
  addOpen(opened: string, places: readonly string[]): void {
    const error = "This was moved on the server. Close its tabs, and it moves here, too.";
    this.issues.push({ path: opened, error });
    this.add([opened, ...places]);
  }

  /** `closed` is the folder that this user may not change. */
  addClosed(closed: string, places: readonly string[]): void {
    const error =
      "You may not change this folder. Change its access rights, and it is synced again.";
    if (!this.issues.some(({ path }) => path === closed)) this.issues.push({ path: closed, error });
    this.add(places);
  }

  addTooLong(path: string): void {
    const error = "This name is too long for this computer. Shorten it on the server.";
    this.issues.push({ path, error });
    this.add([path]);
  }
}

/** A file that the server has given such a name stays here under its earlier one. */
export function passByLongNames(client: WorkspaceSync, sides: BothSides): void {
  const { waiting, memory, modeFor } = client;
  const isMeant = (path: string) => isTooLongHere(path) && modeFor(path) === "two-way";
  const long = [...sides.remote].filter(([path]) => isMeant(path));
  if (long.length === 0) return;
  const places = new Map([...memory.files].map(([path, { id }]) => [id, path]));
  for (const [path, { id }] of long) {
    waiting.addTooLong(path);
    if (places.has(id)) waiting.add([places.get(id)!]);
  }
  hideWaiting(client, sides);
}

/** Takes what waits out of the sight of the steps that follow. */
export function hideWaiting(
  { waiting, memory }: WorkspaceSync,
  { local, remote }: BothSides,
): void {
  // A file that was moved into such a folder, or out of it, waits at both ends.
  const moves = [...memory.localOperations].flatMap(([source, { destination }]) =>
    destination === null ? [] : [[source, destination]],
  );
  while (moves.some((ends) => waiting.join(ends)));
  for (const files of [local, remote])
    for (const path of [...files.keys()]) if (waiting.has(path)) files.delete(path);
}
