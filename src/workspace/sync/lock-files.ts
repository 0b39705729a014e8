// The lock files of other Office programs aren't synced. Until lately they were: such a one is
// followed until the program that made it takes it away, and then goes without a word.

import { rmSync } from "node:fs";
import { basename } from "node:path/posix";
import { openSafeFolder } from "../../core/files/open-safe-folder";
import { isLockFile } from "../../core/model/workspace-path";
import type { ServerFileRow } from "./server-rows";
import type { SyncMemory } from "./sync-memory";
import { discardRequest } from "./upload";
import type { LocalEntry, WorkspaceSync } from "./workspace-sync";

/** For sync, such a file isn't there, here or on the server. */
export function isPassedBy(path: string, { files }: SyncMemory): boolean {
  return isLockFile(path) && !files.has(path);
}

/** While both sides have it, a program may have its file open. */
export async function letGo(
  client: WorkspaceSync,
  path: string,
  { local, remote }: { local: LocalEntry | undefined; remote: ServerFileRow | undefined },
): Promise<void> {
  if (local && remote) return;
  if (remote) {
    const { id, revision } = remote;
    await discardRequest(client, `/files/${id}`, { revision, path: client.serverPath(path) });
  }
  if (local) removeHere(client, path);
  client.memory.forget(path);
}

function removeHere(client: WorkspaceSync, path: string) {
  client.assertLocalCommit();
  const folder = openSafeFolder(client.root, path);
  try {
    rmSync(folder.at(basename(path)), { force: true });
  } finally {
    folder.close();
  }
  client.fingerprints.delete(path);
}
