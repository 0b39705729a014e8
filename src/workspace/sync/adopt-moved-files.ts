// Files that were renamed or moved on the server. They move here as they are: so their earlier
// versions go along, nothing is sent again, and what was written here meanwhile goes on from there.

import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { mayChange } from "../../core/files/may-change";
import { safePath } from "../../core/files/safe-path";
import { reconcileRemoteCaseFolders } from "./folders/case-folders";
import { caseOnly } from "./folders/folder-rows";
import { hasOnlyMoved } from "./folders/move-folders";
import { inTurn } from "./in-turn";
import { asFileAction, isAboutOneEntry } from "./one-entry";
import { conflictName, followRemoval } from "./put-aside";
import type { ServerFileRow } from "./server-rows";
import { waitAtBothEnds } from "./waiting-places";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

export async function adoptMovedFiles(client: WorkspaceSync, sides: BothSides): Promise<void> {
  // A server that lists its folders has told of them already.
  if (!client.serverKnowsFolders) await reconcileRemoteCaseFolders(client, sides);
  const { remote } = sides;
  const { memory, modeFor, waiting } = client;
  const gone = [...memory.files].filter(([file, { id }]) => remote.get(file)?.id !== id);
  if (gone.length === 0) return;
  const rows = new Map([...remote.values()].map((row) => [row.id, row]));
  const isOpen = (file: string) => client.options.isOpen?.(safePath(client.root, file));
  const moves = new Map<string, string>();
  for (const [source, { id, revision }] of gone) {
    const row = rows.get(id);
    if (!row || row.revision <= revision || !sides.local.has(source)) continue;
    if (modeFor(source) !== "two-way" || modeFor(row.path) !== "two-way") continue;
    if (isOpen(source)) waiting.addOpen(source, [row.path]);
    moves.set(source, row.path);
  }
  waitAtBothEnds(client, sides);
  for (const [source, destination] of inTurn(moves, conflictName)) {
    const row = rows.get(memory.files.get(source)?.id ?? "");
    if (!row || waiting.has(source)) continue;
    try {
      await moveHere(client, sides, { source, destination, row, ids: rows });
    } catch (error) {
      if (!isAboutOneEntry(error)) throw error;
      waiting.addInDoubt(source, (error as Error).message, [row.path]);
    }
  }
}

type MovedFile = {
  source: string;
  destination: string;
  row: ServerFileRow;
  /** All files that the server has. */
  ids: ReadonlyMap<string, unknown>;
};

async function moveHere(
  client: WorkspaceSync,
  { local }: BothSides,
  { source, destination, row, ids }: MovedFile,
): Promise<void> {
  const { memory, options, fingerprints } = client;
  const entry = local.get(source)!;
  const place = safePath(client.root, destination);
  const folder = path.dirname(place);
  const isOnlyCase = caseOnly(source, destination);
  const before = memory.files.get(destination);
  if (before && !ids.has(before.id) && local.has(destination)) {
    // It was removed there before this one took its place.
    await followRemoval(client, destination, local.get(destination)!);
    local.delete(destination);
  }
  const isFree = isOnlyCase ? !local.has(destination) : !entryAt(place);
  const move = isOnlyCase ? options.localCaseRename : options.localFileMove;
  // Otherwise it comes as a new file.
  if (!isFree || !entryAt(folder) || !mayChange(folder) || !move) return;
  await asFileAction(client, (check) => move(source, destination, check));
  fingerprints.delete(source);
  local.delete(source);
  local.set(destination, entry);
  const isOnlyMoved =
    row.path === destination && hasOnlyMoved(row, memory.files.get(source)!, entry);
  memory.follow(source, destination, isOnlyMoved ? row.revision : undefined);
  memory.save();
}
