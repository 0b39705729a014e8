// Carries to the server what people did with their files here since the last cycle. A moved
// file is moved there as it is, without sending it again; a trashed one may be deleted there.
// Whatever no longer fits is left to the comparison of both sides, which keeps everything.

import type { SyncIssue } from "../../core/model/connection-view";
import { isRecord } from "../../core/model/is-record";
import { syncReply } from "../connection/sync-replies";
import { staysOnServer } from "./download";
import { applyLocalCaseFolders } from "./folders/case-folders";
import { isMissingRoute } from "./folders/folder-rows";
import { isSameBase } from "./local-operations";
import type { ServerFileRow } from "./server-rows";
import type { LocalOperationReceipt } from "./sync-state";
import { isRefusedFile, upload } from "./upload";
import type { BothSides, LocalEntry, WorkspaceSync } from "./workspace-sync";

type Replayed = {
  /** Files whose copies on the server go with the user's consent. */
  authorized: Set<string>;
  issues: SyncIssue[];
};

export async function applyLocalOperations(
  client: WorkspaceSync,
  sides: BothSides,
): Promise<Replayed> {
  await applyLocalCaseFolders(client, sides);
  const replayed: Replayed = { authorized: new Set(), issues: [] };
  const ids = new Set([...sides.remote.values()].map(({ id }) => id));
  for (const [source, operation] of [...client.memory.localOperations]) {
    if (client.waiting.has(source)) continue;
    client.assertLocalCommit();
    await replay(client, sides, { source, operation, replayed, ids });
    client.memory.save();
  }
  return replayed;
}

/**
 * Takes over the moves that the server has made, though its answers were lost. Run before folders
 * move: where one has gone on since then, such a file stands in a new one at its old place.
 */
export function takeOverDoneMoves({ memory }: WorkspaceSync, { local, remote }: BothSides): void {
  for (const [source, { destination, base }] of [...memory.localOperations]) {
    if (destination === null || !local.has(destination)) continue;
    const row = remote.get(destination);
    const isDone = row?.id === base.id && remote.get(source)?.id !== base.id;
    if (!isDone || !isSameBase(memory.files.get(source), base)) continue;
    // One revision more is the move itself.
    const isOnlyMoved = row.revision === base.revision + 1;
    memory.follow(source, destination, isOnlyMoved ? row.revision : undefined);
  }
}

type Step = {
  source: string;
  operation: LocalOperationReceipt;
  replayed: Replayed;
  /** Of the server's files when the replay began. */
  ids: ReadonlySet<string>;
};

async function replay(
  client: WorkspaceSync,
  { local, remote }: BothSides,
  { source, operation, replayed, ids }: Step,
): Promise<void> {
  const { memory } = client;
  const { files, localOperations } = memory;
  const { kind, destination, base } = operation;
  const known = files.get(source);
  const row = remote.get(source);
  const taken = destination === null ? undefined : remote.get(destination);
  const moved = destination === null ? undefined : local.get(destination);

  const isElsewhere = row?.id !== base.id && ids.has(base.id);
  const isNew = destination !== null && !files.has(destination);
  if (moved && isElsewhere && isNew && isSameBase(known, base) && !local.has(source)) {
    // Somebody else has moved it, too. The server's place counts, and it moves on there.
    return memory.follow(source, destination);
  }
  if (row?.id !== base.id || !isSameBase(known, base) || local.has(source)) {
    localOperations.delete(source);
    return;
  }
  const isChanged = row.revision !== base.revision;
  if (kind === "trash" || destination === null) {
    if (isChanged) {
      // It comes back as a new one. A cycle that ends before that leaves no lost file behind.
      memory.forget(source);
      replayed.issues.push({
        path: source,
        error:
          "The server copy changed after the local file operation. The newer server copy is preserved at its original path.",
      });
    } else if (!operation.wasGone) replayed.authorized.add(source);
    return;
  }
  if (!moved) {
    localOperations.delete(source);
    return;
  }
  if (taken && staysOnServer(destination)) {
    // Nobody could compare the two films: the one at the old place stays, too.
    return memory.forget(source);
  }
  if (isTaken(remote, source, destination)) {
    // The moved file is compared with what is there, as if it had been made there.
    replayed.authorized.add(source);
    return;
  }

  try {
    const { revision } = await client.transferring(source, () =>
      client.transferring(destination, () => relocateRemote(client, row, destination)),
    );
    remote.delete(source);
    remote.set(destination, { ...row, path: destination, revision });
    // What was changed there meanwhile comes to its new place.
    memory.follow(source, destination, isChanged ? undefined : revision);
  } catch (error) {
    const isAsNewFile = isMissingRoute(error);
    if (!isAsNewFile && !isRefusedFile(error)) throw error;
    if (!isAsNewFile && !(await isStillListed(client, row))) {
      // Another computer was faster. The next cycle sees what it did, and goes on from there.
      return client.waiting.add([source, destination]);
    }
    if (isAsNewFile && source.toLowerCase() === destination.toLowerCase())
      throw new Error(
        `“${source}” is now “${destination}” here. This case-only rename needs the updated Tamwick server file-sync API. Both copies are preserved. Update your server, or choose a name that differs in more.`,
        { cause: error },
      );
    // It counts as a new file from here on. Where the server can't keep that either, what
    // follows tells the user, and the server's copy returns to its old place.
    if (isAsNewFile && (await isSentAsNew(client, remote, destination, moved)))
      replayed.authorized.add(source);
    else memory.forget(source);
  }
}

async function isStillListed(client: WorkspaceSync, row: ServerFileRow): Promise<boolean> {
  const { id, revision, path } = row;
  const now = (await client.fileList()).find((other) => other.id === id);
  return now?.revision === revision && now.path === path;
}

async function isSentAsNew(
  client: WorkspaceSync,
  remote: BothSides["remote"],
  destination: string,
  moved: LocalEntry,
): Promise<boolean> {
  try {
    const base = await client.transferring(destination, () => upload(client, destination, moved));
    const { id, revision } = base;
    remote.set(destination, { id, revision, path: destination, size: moved.size });
    client.memory.files.set(destination, base);
    return true;
  } catch (error) {
    if (isRefusedFile(error)) return false;
    throw error;
  }
}

/** In any letter case. The file itself may change its own. */
function isTaken(remote: BothSides["remote"], source: string, destination: string): boolean {
  if (remote.has(destination)) return true;
  const lower = destination.toLowerCase();
  for (const path of remote.keys())
    if (path !== source && path.length === destination.length && path.toLowerCase() === lower)
      return true;
  return false;
}

/** Renames a file on the server. Gives its new revision. */
export async function relocateRemote(
  client: WorkspaceSync,
  { id, revision, path }: ServerFileRow,
  destination: string,
): Promise<{ revision: number }> {
  const target = client.serverPath(destination);
  const answer = await client.request(`/files/${id}/path`, {
    method: "PATCH",
    body: { revision, path: target, source: client.serverPath(path) },
  });
  const reply = await syncReply(answer);
  client.assertLocalCommit();
  const isMoved =
    isRecord(reply) && reply.id === id && reply.path === target && reply.revision === revision + 1;
  if (!isMoved)
    throw new Error("Invalid server rename acknowledgment. Your local file is preserved.");
  return { revision: revision + 1 };
}
