// What both sides had when an earlier pairing with the same server folder ended. The new pairing
// compares everything anew, as it may be another user's. But where one side still has what both had,
// only the other one has changed, and nobody has to choose between two versions.

import { readdirSync, statSync } from "node:fs";
import path from "node:path";
import { isSameContent } from "./same-content";
import { SyncMemory, type Places } from "./sync-memory";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

const stateName = /^sync-[0-9a-f]{24}\.json$/;
const mostStates = 5; // the latest ones

export function rememberFormerPairing(
  memory: SyncMemory,
  places: Places,
  remoteFolder: string,
): void {
  const folder = path.dirname(places.statePath);
  const states = readdirSync(folder)
    .filter((name) => stateName.test(name) && name !== path.basename(places.statePath))
    .map((name) => path.join(folder, name))
    .sort((one, other) => statSync(other).mtimeMs - statSync(one).mtimeMs);
  for (const statePath of states.slice(0, mostStates)) {
    const former = savedMemory({ ...places, statePath });
    if (former?.folderHead?.namespace !== remoteFolder) continue;
    for (const [file, base] of former.files) if (!base.isNew) memory.former.set(file, base);
    memory.save();
    return;
  }
}

/** What was only moved since then, here or on the server, is still the same file: it moves there, too. */
export async function followFormerFiles(
  client: WorkspaceSync,
  { local, remote }: BothSides,
): Promise<void> {
  const { memory, modeFor } = client;
  const { files, former, localOperations } = memory;
  if (former.size === 0) return;
  const rows = new Map([...remote.values()].map((row) => [row.id, row]));
  const isNewHere = (path: string) =>
    modeFor(path) === "two-way" && ![former, files, remote].some((table) => table.has(path));
  const newHere = new Map(
    [...local].filter(([path]) => isNewHere(path)).map(([path, { hash }]) => [hash, path]),
  );
  for (const [path, { id, revision, hash }] of former) {
    const row = rows.get(id);
    const destination = local.has(path) ? path : newHere.get(hash);
    if (!row || destination === undefined || files.has(path)) continue;
    const isMovedHere = destination !== path;
    const isMovedThere = row.path !== path;
    if (isMovedHere === isMovedThere) continue;
    // Under another pairing, an id alone may mean another file.
    const entry = local.get(destination)!;
    if (!(await isSameContent(client, row, { path: destination, ...entry }))) continue;
    const base = { id, revision: isMovedHere ? row.revision : revision, hash: entry.hash };
    files.set(path, base);
    if (!isMovedHere) continue;
    newHere.delete(hash);
    localOperations.set(path, { operation: crypto.randomUUID(), kind: "move", destination, base });
  }
}

/** Nothing for one of another server or workspace, or one that can't be read: it only would help. */
function savedMemory(places: Places): SyncMemory | undefined {
  try {
    return new SyncMemory(places);
  } catch {
    return undefined;
  }
}
