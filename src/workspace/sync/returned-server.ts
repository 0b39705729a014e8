// A server that has come back from a backup shows itself by revisions that have gone back. It is
// the older side then: whatever it lacks isn't removed here, and what it has isn't newer. Memory
// is set to what the server has now, as if people had done all the rest here since then, and the
// cycle carries that to the server like any other work.

import { takeTurns } from "../turns";
import { downloadBeside, staysOnServer } from "./download";
import { placesById } from "./folders/folder-context";
import { isMissingRoute } from "./folders/folder-rows";
import { finder } from "./remote-files";
import { relocateRemote } from "./replay-operations";
import type { FolderRow, ServerFileRow } from "./server-rows";
import { isEarlier, type SyncMemory } from "./sync-memory";
import type { FileBase } from "./sync-state";
import { isRefusedFile } from "./upload";
import type { RunningCycle } from "./running-cycle";
import type { BothSides, LocalEntry } from "./workspace-sync";

const told =
  "Your server has come back from an earlier backup. What was newer on this computer was kept, and goes to the server again.";

const mostRaised = 300; // revisions

type Older = { path: string; base: FileBase; row: ServerFileRow };

/** `folders` are those of the server, where it knows any. */
export async function followReturnedServer(
  cycle: RunningCycle,
  { local, remote }: BothSides,
  folders?: ReadonlyMap<string, FolderRow>,
): Promise<void> {
  const { memory, waiting } = cycle;
  const find = finder({ remote });
  const turn = takeTurns(cycle.assertOpen, 100);
  let hasReturned = false;
  for (const [path, { id, revision }] of memory.files) {
    await turn();
    hasReturned ||= (find(id, path)?.revision ?? revision) < revision && !waiting.has(path);
  }
  if (!hasReturned) return;

  const tracked = [...memory.files];
  const ids = new Set(tracked.map(([, { id }]) => id));
  const lost: string[] = [];
  const older: Older[] = [];
  const others: [path: string, base: FileBase][] = [];
  for (const [path, base] of tracked) {
    const known = find(base.id, path);
    // What waits is older later on, too. What is lost would then seem removed.
    if (known && waiting.has(path)) continue;
    const other = remote.get(path);
    const row = known ?? (other && !ids.has(other.id) ? other : undefined);
    if (!row || waiting.has(path)) lost.push(path);
    else if (row.id !== base.id || row.revision < base.revision) older.push({ path, base, row });
    else if (row.path === path && local.has(path)) others.push([path, base]);
  }
  const contents = new Map<Older, string>();
  for (const file of older) {
    const place = placeHere(file);
    const here = place === null ? undefined : local.get(place);
    const hash = here && (await contentThere(cycle, file, { place: place!, ...here }));
    contents.set(file, hash ?? file.base.hash);
  }
  // What both sides had later than a text that the backup lacks, it lacks as well. Whoever has
  // written there since then hasn't seen it, however high the revision is by now: both texts stay.
  let since = Infinity;
  for (const [{ base }, hash] of contents)
    if (hash !== base.hash && isEarlier(hash, base)) since = Math.min(since, base.time ?? Infinity);
  const unseen = others.filter(([, { time = 0 }]) => time >= since).map(([path]) => path);

  // All at once: when some files have their revisions again, nothing tells of the others.
  cycle.assertLocalCommit();
  for (const path of [...lost, ...unseen, ...older.map(({ path }) => path)]) memory.forget(path);
  for (const [file, hash] of contents) {
    const { path, base, row } = file;
    const { id, revision } = row;
    const to = placeHere(file);
    const isAway = to !== row.path && (base.away || local.has(path));
    const away = isAway ? { ...base.away, to } : undefined;
    memory.files.set(row.path, { ...base, id, revision, hash, away });
  }
  if (folders) followFolders(memory, folders);
  memory.tell(told);
  memory.save({ mustLast: true });
  for (const file of older) await raise(cycle, remote, file);
}

function placeHere({ path, base }: Older): string | null {
  return base.away ? base.away.to : path;
}

/**
 * Gives the server's file no revision that it had before, now with another content: a computer
 * that knows the earlier one would take the two for the same. Renaming it in place counts as a change.
 */
async function raise(
  cycle: RunningCycle,
  remote: BothSides["remote"],
  { base, row }: Older,
): Promise<void> {
  const { files } = cycle.memory;
  const isOther = row.id !== base.id || base.revision - row.revision > mostRaised;
  for (let now = row; !isOther && now.revision < base.revision;) {
    try {
      now = { ...now, ...(await relocateRemote(cycle, now, row.path)) };
    } catch (error) {
      if (isRefusedFile(error) || isMissingRoute(error)) return;
      throw error;
    }
    remote.set(row.path, now);
    files.set(row.path, { ...files.get(row.path)!, revision: now.revision });
    cycle.memory.save();
  }
}

/** Folders that were moved since the backup move again, and new ones are made again. */
function followFolders(memory: SyncMemory, there: ReadonlyMap<string, FolderRow>) {
  const places = placesById(there);
  const receipts = [...memory.folders.values()];
  memory.folders.clear();
  for (const receipt of receipts) {
    const place = places.get(receipt.id);
    if (place !== undefined) memory.folders.set(place, receipt);
  }
}

/** The hash of what the server has. A cycle after one that was interrupted needn't ask again. */
async function contentThere(
  cycle: RunningCycle,
  { base, row }: Older,
  here: LocalEntry & { place: string },
): Promise<string> {
  if (staysOnServer(here.place)) return row.size === here.size ? here.hash : "0".repeat(64);
  const known = cycle.knowledge.returned;
  const version = `${row.id} ${row.revision}`;
  const isKnown = (hash: string) => [here.hash, base.hash].includes(hash) || isEarlier(hash, base);
  // Another computer may have written something since the backup. That stays in sight, too.
  if (!known.has(version))
    known.set(version, await downloadBeside(cycle, row, here.place, isKnown));
  return known.get(version)!;
}
