// File actions that the server doesn't know of yet. Each file that both sides have is noted with
// where it is now, so that the next cycle can move or delete it there, too, in place of taking it
// for a lost file and a new one.

import { safePath } from "../../core/files/safe-path";
import type { SyncRule } from "../../core/model/connection-view";
import type { LocalSyncChange } from "../../core/services/workspace";
import { isAtOrBelow, modeFor } from "../sync-rules";
import type { SyncMemory } from "./sync-memory";
import type { Away } from "./sync-state";

const mostFiles = 200_000;

type Notes = { memory: SyncMemory; root: string };

/** Notes what a file action did. It is done, so this takes it as it is. */
export function rememberLocalOperation(
  notes: Notes,
  change: LocalSyncChange,
  rules: readonly SyncRule[],
): void {
  checkChange(notes.root, change);
  const { memory } = notes;
  if (change.kind === "move") memory.moveRules(change.source, change.destination!);
  for (const { file, away } of takenBy(notes.memory, change))
    if (!away?.to || isTwoWay(away.to, rules)) memory.noteAway(file, away);
    // It has left sync, and the server's copy comes back to its old place.
    else memory.forget(file);
  memory.save({ mustLast: true });
}

/** Throws where a change would take files out of sync. Asked before it is made. */
export function assertFollows(
  notes: Notes,
  change: LocalSyncChange,
  rules: readonly SyncRule[],
): void {
  checkChange(notes.root, change);
  for (const { away } of takenBy(notes.memory, change))
    if (away?.to && !away.wasGone && !isTwoWay(away.to, rules))
      throw new Error("Keep both sides of this move inside the synchronized workspace.");
}

function checkChange(root: string, { id, kind, source, destination, files }: LocalSyncChange) {
  const isKnown = kind === "move" || kind === "trash" || kind === "restore";
  if (!/^[0-9a-f-]{36}$/.test(id) || !isKnown || !Array.isArray(files) || files.length > mostFiles)
    throw new Error("Invalid committed local sync change.");
  safePath(root, source);
  if (kind !== "trash") safePath(root, destination!);
  if (!files.every((file) => typeof file === "string" && isAtOrBelow(file, source)))
    throw new Error("Invalid local sync change scope.");
}

/** The files that a change takes along, by their paths on the server, and where they are after it. */
function* takenBy(
  memory: SyncMemory,
  { kind, source, destination, files }: LocalSyncChange,
): Generator<{ file: string; away: Away | undefined }> {
  const covered = new Set(files);
  // Where another file has come to the place of one that is gone, it is the one that is taken.
  const strangers = new Set<string | null>();
  for (const [, away] of memory.whereabouts()) if (away) strangers.add(away.to);
  for (const [file, away] of memory.whereabouts()) {
    const place = away?.to ?? file;
    const isInTrash = away?.to === null;
    const isTaken =
      kind === "restore"
        ? isInTrash && covered.has(file)
        : !isInTrash && isAtOrBelow(place, source) && (away || !strangers.has(file));
    if (!isTaken) continue;
    const to = kind === "trash" ? null : destination! + place.slice(source.length);
    const wasGone = !covered.has(place);
    // Back where the server has it, there is nothing left to tell.
    yield { file, away: to === file ? undefined : { to, ...(wasGone && { wasGone }) } };
  }
}

function isTwoWay(path: string, rules: readonly SyncRule[]): boolean {
  return modeFor(path, rules) === "two-way";
}
