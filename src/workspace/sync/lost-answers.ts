// An upload whose answer is lost may have arrived, and people may move or trash its file before
// anybody knows. So it is noted before it is published, like a file that both sides have: file
// actions then apply to it as to any other. The next cycle looks first what became of it.

import { isMissingRoute } from "./folders/folder-rows";
import { isSameBase } from "./local-operations";
import { isSameContent } from "./same-content";
import type { FileBase } from "./sync-state";
import { discardRequest } from "./upload";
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
  const { memory, waiting } = client;
  const { files, localOperations } = memory;
  for (const [path, { sent, isNew, ...base }] of [...files].filter(([, { sent }]) => sent)) {
    const upload = { path, ...sent! };
    const there = remote.get(path);
    const isThere = there && (await isSameContent(client, there, upload));
    const mayHaveMoved = !there && isNew;
    const moved =
      mayHaveMoved && (await movedUpload(client, remote, { uploadId: base.id, ...upload }));
    const found = isThere ? there : moved;
    if (waiting.has(path)) continue;
    const operation = localOperations.get(path);
    if (found) {
      const now = { id: found.id, revision: found.revision, hash: upload.hash };
      memory.agree(path, now);
      if (operation && isSameBase(operation.base, base))
        localOperations.set(path, { ...operation, base: now });
    } else if (isNew) memory.forget(path);
    else files.set(path, base);
    memory.save();
  }
}

/** A new file that somebody has moved on the server by now, as it was there before that. */
async function movedUpload(
  client: WorkspaceSync,
  remote: BothSides["remote"],
  { uploadId, ...upload }: LocalEntry & { uploadId: string; path: string },
): Promise<Pick<FileBase, "id" | "revision"> | undefined> {
  const known = new Set([...client.memory.files.values()].map(({ id }) => id));
  for (const row of remote.values()) {
    const { id, revision, size } = row;
    if (known.has(id) || revision === 0 || size !== upload.size) continue;
    if (!(await isSameContent(client, row, upload))) continue;
    // Another file may have the same content. But only an upload that has arrived can't be ended.
    const isOther = await discardRequest(client, `/uploads/${uploadId}`).then(
      () => true,
      (error: unknown) => {
        if (!isMissingRoute(error)) throw error;
        return false;
      },
    );
    return isOther ? undefined : { id, revision: revision - 1 };
  }
  return undefined;
}
