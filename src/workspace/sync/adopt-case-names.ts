// Files whose names have only changed their letter case on the server. To a system that
// ignores case the old and the new name are one, so the file is renamed here as well.

import { safePath } from "../../core/files/safe-path";
import { validBase } from "./local-operations";
import { reconcileRemoteCaseFolders } from "./folders/case-folders";
import { caseOnly } from "./folders/folder-rows";
import { hasOnlyMoved } from "./folders/move-folders";
import { hideWaiting } from "./waiting-places";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

export async function reconcileRemoteCasePaths(
  client: WorkspaceSync,
  sides: BothSides,
): Promise<void> {
  // A server that lists its folders has told of them already.
  if (!client.serverKnowsFolders) await reconcileRemoteCaseFolders(client, sides);
  const { local, remote } = sides;
  const { memory, modeFor } = client;
  const gone = [...memory.files].filter(([file]) => !remote.has(file));
  if (gone.length === 0) return;
  const byId = new Map([...remote.values()].map((row) => [row.id, row]));
  for (const [source, base] of gone) {
    const row = byId.get(base.id);
    if (!row || row.path === source || !caseOnly(source, row.path) || !validBase(base)) continue;
    const destination = row.path;
    const isTwoWay = modeFor(source) === "two-way" && modeFor(destination) === "two-way";
    if (row.revision <= base.revision || !isTwoWay) continue;

    const entry = local.get(source);
    if (entry && local.has(destination))
      throw new Error("Local and remote names differ only by case. Your files are preserved.");
    if (!entry && !local.has(destination)) continue;
    if (entry && client.options.isOpen?.(safePath(client.root, source))) {
      client.waiting.addOpen(source, [destination]);
      hideWaiting(client, sides);
      continue;
    }
    // Otherwise an earlier cycle, or somebody here, has renamed it already.
    if (entry) {
      client.assertLocalCommit();
      const { localCaseRename } = client.options;
      if (!localCaseRename)
        throw new Error(
          "This client cannot safely adopt a case-only server rename. Local files are preserved.",
        );
      await localCaseRename(source, destination, () => client.assertLocalCommit());
      client.assertLocalCommit();
      local.delete(source);
      local.set(destination, entry);
    }
    // What was written here meanwhile goes on from the renamed file.
    const isOnlyRenamed = hasOnlyMoved(row, base, local.get(destination));
    memory.files.delete(source);
    memory.files.set(destination, isOnlyRenamed ? { ...base, revision: row.revision } : base);
    memory.localOperations.delete(source);
    memory.save();
  }
}
