// Files that people have moved or renamed with another program, such as the system's file manager.
// Nobody tells sync, but what is gone from its place stands at a new one. It is noted as if the
// application had moved it, and stays the same file on the server. But a text that is newer there would
// go along: to the name, perhaps, under which an editor keeps the earlier one while it saves. So a
// second cycle must find the same.

import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { quietly } from "../../core/files/quietly";
import { folderNames } from "../folder-names";
import { takeTurns } from "../turns";
import { missingFiles } from "./folders/prepare-folders";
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

/**
 * Somebody may have given a file a name that sync can't use, or have moved it into a folder that waits:
 * such a file isn't gone, and waits, too. What waits there isn't read, so its size has to do.
 */
export async function passByMovedAside(cycle: RunningCycle, sides: BothSides): Promise<void> {
  const { root, waiting, assertOpen } = cycle;
  const missing = waiting.isEmpty ? [] : [...missingFiles(cycle, sides)];
  if (missing.length === 0) return;
  const turn = takeTurns(assertOpen, 100);
  const sizes = new Set<number | undefined>([undefined]); // some servers don't tell it
  const places = waiting.issues
    .map((issue) => issue.path)
    .filter((place) => !place.split("/").includes("..")); // some are names that the server gave
  for (const place of places) {
    await turn();
    quietly(() => {
      const status = entryAt(path.join(root, place));
      if (status?.isFile()) sizes.add(status.size);
      if (status?.isDirectory())
        for (const name of folderNames(path.join(root, place))) places.push(`${place}/${name}`);
    });
  }
  waiting.add(missing.filter((file) => sizes.has(sides.remote.get(file)!.size)));
}
