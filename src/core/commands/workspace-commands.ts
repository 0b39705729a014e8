// The files of the workspace, the task list and the connection to the user's server.

import { lstatSync, readdirSync } from "node:fs";
import path from "node:path";
import { requireKeyring } from "../app/require-keyring";
import type { Zezavav } from "../app/zezavav";
import type { WorkspaceCommands } from "../bridge/commands";
import { safePath } from "../files/safe-path";
import { userLanguage } from "../model/user-language";
import type { FolderEntry } from "../model/workspace-files";
import { readVersionEntries, shownVersions } from "../store/version-history";
import type { Handlers } from "./handlers";
import { openTasks, writeTask } from "./task-list";
import { offerUnsentWork } from "./unsent-work";

const mostEntries = 5_000;

export const workspaceCommands: Handlers<WorkspaceCommands> = {
  files({ store }, { path: folder }) {
    const place = folder ? safePath(store.workspace, String(folder)) : store.workspace;
    return listFolder(place, folder ?? "");
  },

  workspaceList: ({ services }, request) => services.workspaceFiles.list(request),

  workspaceAction: ({ services }, request) => services.workspaceActions.perform(request),

  async workspaceTrash(zezavav) {
    await tryFileRecovery(zezavav);
    return zezavav.services.workspaceActions.trash();
  },

  workspaceVersions: ({ store }, { path: file }) =>
    shownVersions(readVersionEntries(store, safePath(store.workspace, String(file)))),

  tasks: (zezavav) => openTasks(zezavav),
  taskSave: (zezavav, edit) => writeTask(zezavav, edit, false),
  taskArchive: (zezavav, edit) => writeTask(zezavav, edit, true),

  async connectionSave(zezavav, settings) {
    const { connection } = zezavav.services;
    await connection.configure(settings);
    await tryFileRecovery(zezavav);
    return connection.view();
  },

  async pair(zezavav, { code }) {
    const { connection } = zezavav.services;
    await requireKeyring(zezavav.shell);
    await connection.pair(code, "Tamwick Zezavav");
    await tryFileRecovery(zezavav);
    await offerUnsentWork(zezavav).catch(console.error); // the next pairing asks again
    return connection.view();
  },

  async sync(zezavav) {
    const { connection } = zezavav.services;
    const hasRecovered = await tryFileRecovery(zezavav);
    const { scheduled } = connection.syncNow();
    // After a recovery sync has begun by itself.
    return {
      scheduled: scheduled || (hasRecovered && connection.view().status.state === "syncing"),
    };
  },

  disconnect: ({ services }) => services.connection.disconnect(),
};

/**
 * Finishes what a crash interrupted, while nothing else changes the workspace. Where there is
 * nothing to finish, a running sync goes on, and the answer is false.
 */
export async function tryFileRecovery({ services }: Zezavav): Promise<boolean> {
  const { connection, workspaceActions } = services;
  try {
    if (!(await workspaceActions.needsRecovery(connection.stateKey))) return false;
    await connection.withWorkspaceMutation((_, remember) => workspaceActions.recover(remember));
  } catch {
    // The next file action recovers first, and tells what is wrong.
  }
  return true;
}

/** Folders first, then by name. Links and the application's own files are left out. */
function listFolder(folder: string, relative: string): FolderEntry[] {
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => !entry.isSymbolicLink() && !entry.name.startsWith(".tamwick-"))
    .slice(0, mostEntries)
    .map((entry) => ({
      name: entry.name,
      path: relative ? `${relative}/${entry.name}` : entry.name,
      directory: entry.isDirectory(),
      size: entry.isFile()
        ? (lstatSync(path.join(folder, entry.name), { throwIfNoEntry: false })?.size ?? 0)
        : 0,
    }))
    .sort(
      (one, other) =>
        Number(other.directory) - Number(one.directory) || byName.compare(one.name, other.name),
    );
}

const byName = new Intl.Collator(userLanguage);
