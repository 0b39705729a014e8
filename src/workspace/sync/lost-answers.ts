// An upload whose answer is lost may have arrived, and people may move or trash its file before
// anybody knows. So it is noted before it is published, like a file that both sides have: file
// actions then apply to it as to any other. The next cycle looks first what became of it.

import { isSameBase } from "./local-operations";
import { isSameContent } from "./same-content";
import type { BothSides, LocalEntry, WorkspaceSync } from "./workspace-sync";

/** Without a base, the server has only the upload. */
export function noteSent(
  { memory, modeFor }: WorkspaceSync,
  path: string,
  { uploadId, hash, size }: LocalEntry & { uploadId: string },
): void {
  if (modeFor(path) !== "two-way") return;
  const known = memory.files.get(path) ?? { id: uploadId, revision: 0, hash, isNew: true };
  memory.files.set(path, { ...known, sent: { hash, size } });
  memory.save();
}

/** Run before anything else in a cycle relies on what both sides have. */
export async function settleSent(client: WorkspaceSync, { remote }: BothSides): Promise<void> {
  const { memory } = client;
  const { files, localOperations } = memory;
  for (const [path, { sent, isNew, ...base }] of [...files].filter(([, { sent }]) => sent)) {
    const row = remote.get(path);
    const hasArrived = row ? await isSameContent(client, row, { path, ...sent! }) : false;
    if (hasArrived === undefined) continue;
    const operation = localOperations.get(path);
    if (row && hasArrived) {
      const now = { id: row.id, revision: row.revision, hash: sent!.hash };
      memory.agree(path, now);
      if (operation && isSameBase(operation.base, base))
        localOperations.set(path, { ...operation, base: now });
    } else if (isNew) memory.forget(path);
    else files.set(path, base);
    memory.save();
  }
}
