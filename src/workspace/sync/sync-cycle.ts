// One cycle of sync. For each file it has three views: the file here, the file on the server,
// and what both sides last agreed on. From these follows who has changed something, and so
// what has to go where. Nothing is ever written over, and each step is noted before the next,
// so that a cycle may end anywhere.

import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { isForbidden } from "../../core/files/may-change";
import { safePath } from "../../core/files/safe-path";
import type { SyncIssue } from "../../core/model/connection-view";
import type { StatusError } from "../../core/model/fail";
import { takeTurns } from "../turns";
import { reconcileRemoteCasePaths } from "./adopt-case-names";
import { download } from "./download";
import {
  areFoldersInStep,
  canChangeFolders,
  prepareWorkspaceFolders,
} from "./folders/prepare-folders";
import type { LocalFolders } from "./folders/local-folders";
import { finishWorkspaceFolders } from "./folders/remove-folders";
import { synchronizeWorkspaceFolders } from "./folders/synchronize-folders";
import { moveCycle } from "./move-phase";
import { conflictCopy, recycle } from "./put-aside";
import { remoteFiles } from "./remote-files";
import { applyLocalOperations } from "./replay-operations";
import { assertSameSpelling } from "./same-spelling";
import { scanFiles } from "./scan-files";
import type { ServerFileRow } from "./server-rows";
import { isTimeout } from "./sync-requests";
import type { FileBase } from "./sync-state";
import { passByLongNames, WaitingPlaces } from "./waiting-places";
import { discardRequest, isRefusedFile, upload } from "./upload";
import type { BothSides, CycleResult, LocalEntry, WorkspaceSync } from "./workspace-sync";

const pauseAfterRefusal = 15 * 60_000; // ms, as the next
/** Its user may open the folder at any moment. */
const pauseWhileClosed = 60_000;
const longestScan = 10_000;

type Listed = { local: BothSides["local"]; rows: ServerFileRow[] };

/** What the last cycle found, where there was nothing to do. */
const foundInStep = new WeakMap<WorkspaceSync, Listed>();

export async function runCycle(client: WorkspaceSync): Promise<CycleResult> {
  const { memory } = client;
  client.waiting = new WaitingPlaces();
  const before = foundInStep.get(client);
  foundInStep.delete(client);
  const { rows, local, here, issues } = await lookAtBothSides(client);
  const isQuiet =
    (await areFilesInStep(client, { local, rows }, before)) &&
    (await areFoldersInStep(client, here));
  if (isQuiet) foundInStep.set(client, { local, rows });
  if (!isQuiet) {
    const sides = { local, remote: await remoteFiles(client, rows) };
    await bringSidesTogether(client, sides, { here, issues });
  }
  await memory.tidy(takeTurns(client.assertOpen));
  return {
    files: memory.files.size + memory.moved.size,
    issues,
    folderSyncSupported: client.serverKnowsFolders && canChangeFolders(client),
  };
}

/**
 * The server answers while files are looked at. A first scan may take too long for its list. Where
 * there is no list, the scan ends with it: the next cycle must not read the same files beside it.
 */
async function lookAtBothSides(client: WorkspaceSync) {
  const begun = Date.now();
  const listing = client.fileList();
  const withoutList = new AbortController();
  listing.catch((error) => withoutList.abort(error));
  const { files, folders, issues } = await scanFiles(client, () => {
    client.assertOpen();
    withoutList.signal.throwIfAborted();
  });
  const rows = await listing;
  const isOld = Date.now() - begun > longestScan;
  return { rows: isOld ? await client.fileList() : rows, local: files, here: folders, issues };
}

/**
 * Mostly nothing has changed, and all that there is to do is to find that out. Both sides list
 * their files in the same order again: only what differs from `before` is looked up.
 */
async function areFilesInStep(
  { memory, assertOpen }: WorkspaceSync,
  { local, rows }: Listed,
  before: Listed | undefined,
): Promise<boolean> {
  const { files, localOperations } = memory;
  if (localOperations.size > 0 || files.size !== local.size || files.size !== rows.length)
    return false;
  const rowsBefore = before && areSameFiles(local, before.local) ? before.rows : [];
  const turn = takeTurns(assertOpen, 100);
  for (const [at, row] of rows.entries()) {
    const { path } = row;
    const isInStep =
      isSameRow(row, rowsBefore[at]) || isSame(files.get(path), local.get(path), row);
    if (!isInStep) return false;
    await turn();
  }
  return true;
}

function areSameFiles(local: Listed["local"], before: Listed["local"]): boolean {
  const others = before.entries();
  for (const [path, entry] of local) {
    const [otherPath, other] = others.next().value ?? [];
    if (path !== otherPath || entry !== other) return false;
  }
  return true;
}

function isSameRow({ id, revision, path }: ServerFileRow, other: ServerFileRow | undefined) {
  return other?.id === id && other.revision === revision && other.path === path;
}

type Found = { here: LocalFolders; issues: SyncIssue[] };

/** The order decides what is kept: folders that have moved come first, and those that go last. */
async function bringSidesTogether(
  client: WorkspaceSync,
  sides: BothSides,
  { here, issues }: Found,
): Promise<void> {
  const folders = await prepareWorkspaceFolders(client, sides, here);
  passByLongNames(client, sides);
  const { authorized, issues: replayIssues } = await applyLocalOperations(client, sides);
  await reconcileRemoteCasePaths(client, sides);
  const syncsFolders = folders !== undefined && canChangeFolders(client);
  if (syncsFolders) await synchronizeWorkspaceFolders(folders);
  assertSameSpelling(client, sides);
  const moveIssues = await moveCycle(client, sides);
  issues.push(...client.waiting.issues, ...moveIssues, ...replayIssues);
  assertNoMassDeletion(client, sides, authorized);
  await bringFilesTogether(client, sides, issues);
  if (syncsFolders) await finishWorkspaceFolders(folders);
}

function isSame(
  base: FileBase | undefined,
  local: LocalEntry | undefined,
  remote: ServerFileRow | undefined,
): boolean {
  return (
    base !== undefined &&
    local?.hash === base.hash &&
    remote?.id === base.id &&
    remote.revision === base.revision
  );
}

/** Many files at once that nobody trashed: perhaps a drive is missing. */
function assertNoMassDeletion(
  { memory, modeFor }: WorkspaceSync,
  { local, remote }: BothSides,
  authorized: Set<string>,
) {
  const missing: string[] = [];
  for (const path of memory.files.keys())
    if (
      !local.has(path) &&
      remote.has(path) &&
      !authorized.has(path) &&
      modeFor(path) === "two-way"
    )
      missing.push(path);
  const count = missing.length;
  if (count > 20 || (count > 5 && count > memory.files.size / 5))
    throw new Error(
      `Mass deletion paused. Restore local files or trash the intended files in the web app. ${count} are missing, such as ${missing[0]}.`,
    );
}

async function bringFilesTogether(
  client: WorkspaceSync,
  { local, remote }: BothSides,
  issues: SyncIssue[],
): Promise<void> {
  const { memory, setAside } = client;
  const turn = takeTurns(client.assertOpen);
  const different: string[] = [];
  for (const [path, base] of memory.files) {
    await turn();
    if (!isSame(base, local.get(path), remote.get(path))) different.push(path);
  }
  for (const files of [local, remote])
    for (const path of files.keys()) if (!memory.files.has(path)) different.push(path);

  for (const path of setAside.inOrder(different)) {
    await turn();
    if (client.modeFor(path) !== "two-way") continue;
    const sides = { local: local.get(path), remote: remote.get(path) };
    const reason = setAside.reason(path, sides);
    if (reason) {
      issues.push({ path, error: reason });
      continue;
    }
    try {
      await decide(client, path, sides);
      setAside.done(path);
    } catch (error) {
      const { status, message } = explained(error, "Your files remain saved.") as StatusError;
      // A newer version of the file is there, and the next cycle compares the two.
      const isOutdated = status === 409 && sides.remote !== undefined;
      const isClosed = isForbidden(error);
      if (isOutdated || !(isRefusedFile(error) || isTimeout(error) || isClosed)) {
        setAside.putLast(path);
        throw error;
      }
      // Another computer may have taken the place for a moment only.
      const mayPass = status === 409;
      setAside.add(path, sides, {
        message,
        pause: isClosed ? pauseWhileClosed : pauseAfterRefusal,
        mayPass,
      });
      issues.push({ path, error: message });
    }
    memory.save();
  }
}

type Sides = { local: LocalEntry | undefined; remote: ServerFileRow | undefined };

async function decide(
  client: WorkspaceSync,
  path: string,
  { local, remote }: Sides,
): Promise<void> {
  const { files } = client.memory;
  const base = files.get(path);
  if (!remote) {
    if (!local) forget(client, path);
    else if (!base) files.set(path, await send(client, path, local));
    else {
      // The server has removed it. What was written here since then stays as a copy.
      if (local.hash === base.hash) recycle(client, path);
      else conflictCopy(client, path);
      forget(client, path);
    }
    return;
  }
  const isChanged = base?.id !== remote.id || base.revision !== remote.revision;
  if (!local) {
    // Whatever has appeared since the scan waits for the next one.
    if (entryAt(safePath(client.root, path))) return;
    if (isChanged) return receive(client, remote);
    const { id, revision } = remote;
    const removed = { revision, path: client.serverPath(path) };
    await client.transferring(path, () => discardRequest(client, `/files/${id}`, removed));
    return forget(client, path);
  }
  if (isChanged) return receive(client, remote, base);
  if (local.hash !== base.hash) files.set(path, await send(client, path, local, remote));
}

function forget({ memory }: WorkspaceSync, path: string) {
  if (memory.files.has(path)) memory.files.delete(path);
  if (memory.localOperations.has(path)) memory.localOperations.delete(path);
}

function send(client: WorkspaceSync, path: string, local: LocalEntry, replaced?: ServerFileRow) {
  return client.transferring(path, () => upload(client, path, local, replaced));
}

async function receive(client: WorkspaceSync, row: ServerFileRow, base?: FileBase): Promise<void> {
  const { id, revision, path } = row;
  const hash = await client.transferring(path, () => download(client, row, base?.hash));
  if (hash !== null) client.memory.files.set(path, { id, revision, hash });
}
