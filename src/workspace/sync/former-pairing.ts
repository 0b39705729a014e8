// What both sides had when an earlier pairing with the same server folder ended. The new pairing
// compares everything anew, as it may be another user's. But where one side still has what both had,
// only the other one has changed, and nobody has to choose between two versions.

import { readdirSync, statSync } from "node:fs";
import path from "node:path";
import { safePath } from "../../core/files/safe-path";
import { takeTurns } from "../turns";
import { staysOnServer } from "./download";
import { checkReceipts } from "./folders/prepare-folders";
import { movedFiles } from "./moved-outside";
import { isSameContent } from "./same-content";
import type { ServerFileRow } from "./server-rows";
import { SyncMemory, type Places } from "./sync-memory";
import type { FileBase } from "./sync-state";
import type { RunningCycle } from "./running-cycle";
import type { BothSides } from "./workspace-sync";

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
    for (const [file, base] of former.files) memory.former.set(file, base);
    for (const [folder, receipt] of former.folders) memory.folders.set(folder, receipt);
    return;
  }
}

/** What was moved since then, here or on the server, is still the same file: it moves there, too. */
export async function followFormerFiles(
  cycle: RunningCycle,
  { local, remote }: BothSides,
): Promise<void> {
  const { memory, modeFor } = cycle;
  const { files, former } = memory;
  // What this pairing knows is settled, and another file may have taken its earlier name.
  const settled = new Set(former.size > 0 ? [...files.values()].map(({ id }) => id) : []);
  for (const [path, { id }] of former) if (settled.has(id)) former.delete(path);
  if (former.size === 0) return;
  const rows = new Map([...remote.values()].map((row) => [row.id, row]));
  const isNewHere = ([path]: [string, unknown]) =>
    modeFor(path) === "two-way" && ![former, files, remote].some((table) => table.has(path));
  const gone = [...former].filter(([path]) => !local.has(path));
  const newHere = [...local].filter(isNewHere);
  const turn = takeTurns(cycle.assertOpen, 100);
  const moved = await movedFiles(gone, newHere, turn);
  const places = new Set(moved.values());
  const edited = await editedFiles(cycle, {
    gone: gone.filter(([path]) => !moved.has(path)),
    newHere: newHere.map(([path]) => path).filter((path) => !places.has(path)),
  });
  for (const [path, { id, revision, hash }] of former) {
    const row = rows.get(id);
    if (!row || files.has(path)) continue;
    const isInPlace = row.path === path;
    // A move there counts as one revision. What somebody has written there must not go to a mere copy.
    const isSameText = row.revision === revision + (isInPlace ? 0 : 1);
    const to = moved.get(path) ?? (isSameText ? edited.get(path) : undefined);
    // Where only the server's text is newer, `noteMovesOutside` first looks twice.
    const away = to !== undefined && (isSameText || !isInPlace) ? { to } : undefined;
    if (isInPlace) {
      // Whatever both have at the new place is compared there.
      if (to !== undefined) files.set(path, { id, revision: 0, hash, away });
      continue;
    }
    // Under another pairing, an id alone may mean another file. What was edited here is no longer as long.
    const entry = local.get(to ?? path);
    const size = entry?.hash === hash ? entry.size : row.size;
    const known = { path, hash, size: size ?? 0 };
    if (entry && (await isSameContent(cycle, row, known)))
      files.set(path, { id, revision, hash, away });
  }
}

/** Where files stand that people have moved and edited: what both sides had is an earlier version there. */
async function editedFiles(
  { config, options, assertOpen }: RunningCycle,
  { gone, newHere }: { gone: [path: string, base: FileBase][]; newHere: string[] },
): Promise<Map<string, string>> {
  const places = new Map<string, string>();
  const left = new Map(gone.map(([path, { hash }]) => [hash, path]));
  const turn = takeTurns(assertOpen);
  for (const place of left.size > 0 ? newHere : []) {
    await turn();
    const versions = options.earlierVersions?.(safePath(config.root, place)) ?? [];
    const hash = versions.find((version) => left.has(version));
    if (hash === undefined) continue;
    places.set(left.get(hash)!, place);
    left.delete(hash);
  }
  return places;
}

/**
 * What both sides had. The earlier texts say what counts as old on a server that is back from a backup.
 * On any other, people have brought one of them back since then.
 */
export function formerText(
  former: FileBase | undefined,
  { id, revision }: ServerFileRow,
): Pick<FileBase, "hash" | "earlier"> | undefined {
  const hasGoneOn = former?.id === id && revision > former.revision;
  return hasGoneOn ? { hash: former.hash } : former;
}

/** Run when folders and files are in their places: what only one side has left comes back to the other. */
export function tellOfReturning(
  { memory, modeFor }: RunningCycle,
  { local, remote }: BothSides,
): void {
  const { files, former } = memory;
  const ids = new Set([...remote.values()].map(({ id }) => id));
  const returning = [...former].filter(([path, { id }]) => {
    if (files.has(path) || modeFor(path) !== "two-way") return false;
    if (local.has(path)) return !remote.has(path) && !ids.has(id);
    return remote.has(path) && !staysOnServer(path);
  });
  const [first, ...others] = returning.map(([path]) => path);
  if (first === undefined) return;
  const [what, they] =
    others.length === 0
      ? [`“${first}” was`, "it is"]
      : [`“${first}” and ${others.length} more were`, "they are"];
  memory.tell(
    `${what} removed before this computer was paired anew. A new pairing removes nothing, so ${they} back on both sides.`,
  );
  // There is nothing left to compare, and it is told once.
  for (const [path] of returning) former.delete(path);
}

/** Nothing for one of another server or workspace, or one that can't be read: it only would help. */
function savedMemory(places: Places): SyncMemory | undefined {
  try {
    const memory = new SyncMemory(places);
    checkReceipts(memory);
    return memory;
  } catch {
    return undefined;
  }
}
