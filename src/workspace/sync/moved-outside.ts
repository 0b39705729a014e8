// Files that people have moved or renamed with another program, such as the system's file manager.
// Nobody tells sync, but what is gone from its place stands at a new one. It is noted as if the
// application had moved it, and stays the same file on the server. But a text that is newer there would
// go along: to the name, perhaps, under which an editor keeps the earlier one while it saves. So a
// second cycle must find the same.

import { takeTurns } from "../turns";
import type { RunningCycle } from "./running-cycle";
import type { BothSides } from "./workspace-sync";

export async function noteMovesOutside(
  { memory, modeFor, assertOpen, waiting, knowledge }: RunningCycle,
  { local, remote }: BothSides,
): Promise<void> {
  const before = knowledge.seemRenamed;
  const now = new Set<string>();
  knowledge.seemRenamed = now;
  const turn = takeTurns(assertOpen, 100);
  /** By their contents; nothing where several had the same. */
  const gone = new Map<string, string | undefined>();
  const known = new Set<string>();
  for (const [file, { hash, away }] of memory.files) {
    await turn();
    const place = away ? away.to : file;
    if (place === null || modeFor(file) !== "two-way") continue;
    if (local.has(place)) {
      known.add(place);
      continue;
    }
    // What was moved and is gone by now counts as any other file that is suddenly gone.
    if (away && !away.wasGone) memory.noteAway(file, undefined);
    gone.set(hash, gone.has(hash) ? undefined : file);
  }
  if (gone.size === 0) return;

  const found = new Map<string, string | undefined>();
  for (const [place, { hash }] of local) {
    await turn();
    if (gone.has(hash) && !known.has(place) && modeFor(place) === "two-way")
      found.set(hash, found.has(hash) ? undefined : place);
  }
  for (const [hash, to] of found) {
    const file = gone.get(hash);
    if (file === undefined || to === undefined) continue;
    const { id, revision } = memory.files.get(file)!;
    const row = remote.get(file);
    if (row?.id === id && row.revision !== revision) now.add(file);
    if (now.has(file) && !before.has(file)) waiting.add([file, to]);
    else memory.noteAway(file, to === file ? undefined : { to });
  }
  memory.save();
}
