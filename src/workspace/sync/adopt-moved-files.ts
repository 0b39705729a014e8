// Files that were renamed or moved on the server. They move here as they are: so their earlier
// versions go along, nothing is sent again, and what was written here meanwhile goes on from there.

import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { mayChange } from "../../core/files/may-change";
import { safePath } from "../../core/files/safe-path";
import { reconcileRemoteCaseFolders } from "./folders/case-folders";
import { caseOnly } from "./folders/folder-rows";
import { hasOnlyMoved } from "./folders/move-folders";
import { validBase } from "./local-operations";
import { asFileAction, isAboutOneEntry } from "./one-entry";
import type { ServerFileRow } from "./server-rows";
import type { FileBase } from "./sync-state";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

type MovedFile = { source: string; base: FileBase; row: ServerFileRow };

export async function adoptMovedFiles(client: WorkspaceSync, sides: BothSides): Promise<void> {
  // A server that lists its folders has told of them already.
  if (!client.serverKnowsFolders) await reconcileRemoteCaseFolders(client, sides);
  const { local, remote } = sides;
  const { memory, modeFor } = client;
  const gone = [...memory.files].filter(([file, { id }]) => remote.get(file)?.id !== id);
  if (gone.length === 0) return;
  const byId = new Map([...remote.values()].map((row) => [row.id, row]));
  const moved = gone.flatMap(([source, base]): MovedFile[] => {
    const row = byId.get(base.id);
    return row && validBase(base) && row.revision > base.revision ? [{ source, base, row }] : [];
  });
  // One may stand where another has to go: that one leaves first.
  const isInPlaceOf = ({ row }: MovedFile) => memory.files.has(row.path);
  for (const { source, base, row } of [
    ...moved.filter((file) => !isInPlaceOf(file)),
    ...moved.filter(isInPlaceOf).reverse(),
  ]) {
    if (modeFor(source) !== "two-way" || modeFor(row.path) !== "two-way") continue;
    if (memory.files.has(row.path)) continue;
    try {
      await adopt({ source, base, row });
    } catch (error) {
      if (!isAboutOneEntry(error)) throw error;
      client.waiting.addInDoubt(source, (error as Error).message, [row.path]);
    }
  }

  async function adopt({ source, base, row }: MovedFile) {
    const destination = row.path;
    const entry = local.get(source);
    const isOnlyCase = caseOnly(source, destination);
    // Otherwise an earlier cycle, or somebody here, has moved it already.
    if (!entry && !(isOnlyCase && local.has(destination))) return;
    if (entry) {
      const place = safePath(client.root, destination);
      const folder = path.dirname(place);
      const isFree = isOnlyCase ? !local.has(destination) : !entryAt(place);
      if (!isFree || !entryAt(folder) || !mayChange(folder)) return; // it comes as a new file
      if (client.options.isOpen?.(safePath(client.root, source))) {
        return client.waiting.addOpen(source, [destination]);
      }
      const { localCaseRename, localFileMove } = client.options;
      const move = isOnlyCase ? localCaseRename : localFileMove;
      if (!move) return;
      await asFileAction(client, (check) => move(source, destination, check));
      client.fingerprints.delete(source);
      local.delete(source);
      local.set(destination, entry);
    }
    const isOnlyMoved = hasOnlyMoved(row, base, local.get(destination));
    memory.follow(source, destination, isOnlyMoved ? row.revision : undefined);
    memory.save();
  }
}
