// Files that the server seems to have lost. Where it has come back from a backup, or one of its
// drives is missing, they look as if people had removed them there, and would go into the Trash. The
// server's list has no times, but this computer knows when each file came or went. So those that
// are newer than all others are held until their user has decided.

import { isCutOff, mostRemoved } from "../../core/model/cut-off";
import { isLibraryFolder } from "../../core/model/workspace-path";
import { takeTurns } from "../turns";
import { staysOnServer } from "./download";
import { finder } from "./remote-files";
import type { SyncMemory } from "./sync-memory";
import type { FileBase } from "./sync-state";
import type { RunningCycle } from "./running-cycle";
import type { BothSides } from "./workspace-sync";

type KnownFile = [path: string, base: FileBase];

/** `folders` are those of the server, where it knows any. */
export async function holdLostFiles(
  cycle: RunningCycle,
  sides: BothSides,
  folders?: ReadonlyMap<string, unknown>,
): Promise<void> {
  const { memory, waiting } = cycle;
  const { gone, latest } = await compareWithList(cycle, sides);
  const others = gone.filter(([, { isLost }]) => isLost === undefined);
  const areNewest =
    others.length > mostRemoved &&
    isCutOff(
      others.map(([, { time = 0 }]) => time),
      [latest],
    );
  // Its folder stays in place: nobody can have removed it here.
  const isInMissingLibrary = (path: string) => {
    const [top = ""] = path.split("/");
    return isLibraryFolder(top) && memory.folders.has(top) && folders?.has(top) === false;
  };
  const found = others.filter(([path]) => areNewest || isInMissingLibrary(path));
  if (mayStandElsewhere(cycle, sides, found)) return waiting.add(found.map(([path]) => path));
  for (const [path, base] of found) memory.files.set(path, { ...base, isLost: true });

  const lost = gone.map(([path]) => path).filter((path) => memory.files.get(path)!.isLost);
  const [first] = lost;
  if (first === undefined) return;
  const what = lost.length === 1 ? "this file" : `this file and ${lost.length - 1} more`;
  waiting.addInDoubt(
    first,
    `Your server no longer has ${what}, as if it had come back from a backup. Nothing is removed here. Choose “Sync now” in the connection settings, and say what is right.`,
    lost,
  );
}

/** Files that are still here while the server has them and their contents nowhere. */
async function compareWithList(
  { memory, modeFor, strays, assertOpen }: RunningCycle,
  { local, remote }: BothSides,
): Promise<{ gone: KnownFile[]; latest: number }> {
  const turn = takeTurns(assertOpen, 100);
  const find = finder({ remote });
  const missing: KnownFile[] = [];
  /** When the latest of those came that the server has. */
  let latest = -Infinity;
  for (const [path, base] of memory.files) {
    await turn();
    if (!find(base.id, path)) {
      missing.push([path, base]);
      continue;
    }
    latest = Math.max(latest, base.time ?? 0);
    // A later backup may have brought it back.
    if (base.isLost !== undefined) memory.files.set(path, { ...base, isLost: undefined });
  }
  const contents = new Set<string>();
  if (missing.length > 0)
    for (const [path, { id, hash }] of memory.files) if (find(id, path)) contents.add(hash);
  const isGone = ([path, { hash, away }]: KnownFile) =>
    !contents.has(hash) &&
    !remote.has(path) &&
    !strays.has(path) &&
    !away &&
    local.has(path) &&
    modeFor(path) === "two-way";
  return { gone: missing.filter(isGone), latest };
}

/**
 * Somebody may have copied files elsewhere and deleted them then. Whether the new ones on the server
 * have the same contents is known once they are here.
 */
function mayStandElsewhere(
  { memory, modeFor, knowledge: { setAside } }: RunningCycle,
  { local, remote }: BothSides,
  files: readonly KnownFile[],
): boolean {
  if (files.length === 0) return false;
  const sizes = new Set<number | undefined>(files.map(([path]) => local.get(path)!.size));
  const ids = new Set([...memory.files.values()].map(({ id }) => id));
  for (const [path, row] of remote) {
    const isComing =
      !ids.has(row.id) &&
      modeFor(path) === "two-way" &&
      !staysOnServer(path) &&
      !setAside.reason(path, { local: local.get(path), remote: row });
    if (isComing && sizes.has(row.size)) return true;
  }
  return false;
}

export function lostFiles({ files }: SyncMemory): string[] {
  return [...files].filter(([, { isLost }]) => isLost).map(([path]) => path);
}

/** They go to the server as new files, or into the Trash like all that was removed there. */
export function settleLostFiles(memory: SyncMemory, isSentAgain: boolean): void {
  for (const path of lostFiles(memory)) {
    if (isSentAgain) memory.forget(path);
    else memory.files.set(path, { ...memory.files.get(path)!, isLost: false });
  }
  memory.save({ mustLast: true });
}
