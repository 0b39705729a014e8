// What both sides had when an earlier pairing with the same server folder ended. The new pairing
// compares everything anew, as it may be another user's. But where one side still has what both had,
// only the other one has changed, and nobody has to choose between two versions.

import { readdirSync, statSync } from "node:fs";
import path from "node:path";
import { SyncMemory, type Places } from "./sync-memory";

const stateName = /^sync-[0-9a-f]{24}\.json$/;
const mostStates = 5; // the latest ones

export function rememberFormerPairing(
  { former }: SyncMemory,
  places: Places,
  remoteFolder: string,
): void {
  const folder = path.dirname(places.statePath);
  const states = readdirSync(folder)
    .filter((name) => stateName.test(name) && name !== path.basename(places.statePath))
    .map((name) => path.join(folder, name))
    .sort((one, other) => statSync(other).mtimeMs - statSync(one).mtimeMs);
  for (const statePath of states.slice(0, mostStates)) {
    const { files, folderHead } = savedMemory({ ...places, statePath }) ?? {};
    if (!files || folderHead?.namespace !== remoteFolder) continue;
    for (const [file, base] of files) former.set(file, base);
    return;
  }
}

/** Nothing for one that can't be read: it only would help. */
function savedMemory(places: Places): SyncMemory | undefined {
  try {
    return new SyncMemory(places);
  } catch {
    return undefined;
  }
}
