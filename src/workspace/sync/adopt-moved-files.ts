// Files that were renamed or moved on the server. They move here as they are: so their earlier
// versions go along, nothing is sent again, and what was written here meanwhile goes on from there.

import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { mayChange } from "../../core/files/may-change";
import { safePath } from "../../core/files/safe-path";
import { takeTurns } from "../turns";
import { openFolderFor } from "./download";
import { reconcileRemoteCaseFolders } from "./folders/case-folders";
import { hasMovedAway } from "./folders/folder-context";
import { caseOnly } from "./folders/folder-rows";
import { hasOnlyMoved } from "./folders/move-folders";
import { inTurn } from "./in-turn";
import { asFileAction, isAboutOneEntry } from "./one-entry";
import { conflictName, followRemoval } from "./put-aside";
import { finder } from "./remote-files";
import type { ServerFileRow } from "./server-rows";
import type { RunningCycle } from "./running-cycle";
import type { BothSides } from "./workspace-sync";

export async function adoptMovedFiles(cycle: RunningCycle, sides: BothSides): Promise<void> {
  // A server that lists its folders has told of them already.
  if (!cycle.serverKnowsFolders) await reconcileRemoteCaseFolders(cycle, sides);
  const { memory, modeFor, waiting } = cycle;
  const find = finder(sides);
  const isOpen = (file: string) => cycle.options.isOpen?.(safePath(cycle.root, file));
  const turn = takeTurns(cycle.assertOpen, 100);
  const moves = new Map<string, string>();
  for (const [source, { id, revision }] of memory.files) {
    await turn();
    const row = find(id, source);
    if (!row || row.path === source || row.revision <= revision) continue;
    if (!sides.local.has(source)) continue;
    if (modeFor(source) !== "two-way" || modeFor(row.path) !== "two-way") continue;
    if (isOpen(source)) waiting.addOpen(source, [row.path]);
    moves.set(source, row.path);
  }
  for (const [source, destination] of inTurn(moves, conflictName)) {
    const base = memory.files.get(source);
    const row = base && find(base.id, source);
    if (!row || waiting.has(source)) continue;
    try {
      await moveHere(cycle, sides, { source, destination, row, find });
    } catch (error) {
      if (!isAboutOneEntry(error)) throw error;
      waiting.addInDoubt(source, error, [row.path]);
    }
  }
}

type MovedFile = {
  source: string;
  destination: string;
  row: ServerFileRow;
  find: ReturnType<typeof finder>;
};

async function moveHere(
  cycle: RunningCycle,
  { local }: BothSides,
  { source, destination, row, find }: MovedFile,
): Promise<void> {
  const {
    memory,
    options,
    knowledge: { fingerprints },
  } = cycle;
  // People have taken it, or its new folder, elsewhere since the scan. The next cycle follows both.
  if (!entryAt(safePath(cycle.root, source)) || (await hasMovedAway(cycle, destination)))
    return cycle.waiting.add([source, row.path]);
  const entry = local.get(source)!;
  const place = safePath(cycle.root, destination);
  const folder = path.dirname(place);
  const isOnlyCase = caseOnly(source, destination);
  const before = memory.files.get(destination);
  if (before && !find(before.id, destination) && local.has(destination)) {
    // It was removed there before this one took its place.
    await followRemoval(cycle, destination, local.get(destination)!);
    local.delete(destination);
  }
  const isFree = isOnlyCase ? !local.has(destination) : !entryAt(place);
  const move = isOnlyCase ? options.localCaseRename : options.localFileMove;
  // Otherwise it comes as a new file.
  if (!isFree || !move) return;
  if (!entryAt(folder)) openFolderFor(cycle, destination).close();
  if (!mayChange(folder)) return;
  await asFileAction(cycle, (check) => move(source, destination, check));
  fingerprints.delete(source);
  local.delete(source);
  local.set(destination, entry);
  const isOnlyMoved = row.path === destination && hasOnlyMoved(row, memory.files.get(source)!);
  memory.follow(source, destination, isOnlyMoved ? row.revision : undefined);
  memory.save();
}
