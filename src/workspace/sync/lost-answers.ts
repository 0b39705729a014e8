// An upload whose answer is lost may have arrived, and people may move or trash its file before
// anybody knows. So it is noted before it is published. The next cycle looks first what became of it.

import { isMissingRoute } from "./folders/folder-rows";
import { isSameContent } from "./same-content";
import type { FileBase, SentFile } from "./sync-state";
import { discardRequest } from "./upload";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

/** Run before anything else in a cycle relies on what both sides have. */
export async function settleSent(client: WorkspaceSync, { remote }: BothSides): Promise<void> {
  const { memory, waiting } = client;
  for (const [path, sent] of [...memory.sent]) {
    const base = memory.files.get(path);
    const there = remote.get(path);
    const isAsBefore = there && there.id === base?.id && there.revision === base.revision;
    const isThere = there && !isAsBefore && (await isSameContent(client, there, { path, ...sent }));
    const found = isThere
      ? there
      : !there && !base && (await movedUpload(client, remote, { path, ...sent }));
    if (waiting.has(path)) continue;
    if (found) {
      const { id, revision } = found;
      const { away } = base ?? sent;
      memory.agree(path, { id, revision, hash: sent.hash, away });
    } else memory.sent.delete(path);
    memory.save();
  }
}

/** A new file that somebody has moved on the server by now, as it was there before that. */
async function movedUpload(
  client: WorkspaceSync,
  remote: BothSides["remote"],
  { uploadId, ...upload }: SentFile & { path: string },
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
