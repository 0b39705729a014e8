// One cycle of sync. For each file it has three views: the file here, the file on the server,
// and what both sides last agreed on. From these follows who has changed something, and so
// what has to go where. Nothing is ever written over, and each step is noted before the next,
// so that a cycle may end anywhere.

import { entryAt } from "../../core/files/entry-at";
import { safePath } from "../../core/files/safe-path";
import type { SyncIssue } from "../../core/model/connection-view";
import type { StatusError } from "../../core/model/fail";
import { steadyTime } from "../../core/services/steady-time";
import { takeTurns } from "../turns";
import { adoptMovedFiles } from "./adopt-moved-files";
import { download } from "./download";
import {
  areFoldersInStep,
  canChangeFolders,
  prepareWorkspaceFolders,
} from "./folders/prepare-folders";
import { finishWorkspaceFolders, trashRemovedFolders } from "./folders/remove-folders";
import { synchronizeWorkspaceFolders } from "./folders/synchronize-folders";
import { hashedFile } from "./hashed-file";
import { settleSent } from "./lost-answers";
import { moveCycle } from "./move-phase";
import { noteMovesOutside } from "./moved-outside";
import { hasLeft, isAboutOneEntry, named } from "./one-entry";
import { followRemoval } from "./put-aside";
import { finder, remoteFiles } from "./remote-files";
import { applyLocalOperations, removeThere, takeOverDoneMoves } from "./replay-operations";
import { checkSavedState } from "./saved-state";
import { scanFiles, type LocalScan } from "./scan-files";
import type { ServerFileRow } from "./server-rows";
import { passByOtherSpellings } from "./spellings";
import { isTimeout } from "./sync-requests";
import type { Listed } from "./sync-knowledge";
import type { FileBase } from "./sync-state";
import { passByLongNames, tieMovedFiles } from "./waiting-places";
import { isRefusedFile, upload } from "./upload";
import type { RunningCycle } from "./running-cycle";
import type { BothSides, CycleResult, LocalEntry } from "./workspace-sync";

const pauseAfterRefusal = 15 * 60_000; // ms, as the next
/** Another program may have taken the file, or another computer its place, for a moment only. */
const shortPause = 60_000;
const longestScan = 10_000;

export async function runCycle(cycle: RunningCycle): Promise<CycleResult> {
  const { memory, knowledge } = cycle;
  await checkSavedState(cycle);
  cycle.passByOddRules([]);
  const before = knowledge.inStep;
  knowledge.inStep = undefined;
  const { rows, found } = await lookAtBothSides(cycle);
  const listed = { local: found.files, rows };
  const isQuiet =
    (await areFilesInStep(cycle, listed, before)) && (await areFoldersInStep(cycle, found.folders));
  if (isQuiet) knowledge.inStep = listed;
  let issues = cycle.waiting.issues;
  if (!isQuiet) {
    const isAnyGone = await isAnyMissing(cycle, found.files);
    const scan = isAnyGone ? await scanFiles(cycle, cycle.assertOpen) : found;
    const sides = { local: scan.files, remote: await remoteFiles(cycle, rows) };
    try {
      issues = await bringSidesTogether(cycle, sides, scan);
    } catch (error) {
      // The next cycle goes on with their files, and removes what is left of them. But no folder of the
      // server belongs to two here: a state that says so makes no sense after a restart.
      const ids = new Set([...memory.folders.values()].map(({ id }) => id));
      for (const [folder, receipt] of cycle.dissolved)
        if (!memory.folders.has(folder) && !ids.has(receipt.id))
          memory.folders.set(folder, receipt);
      throw error;
    } finally {
      memory.save();
    }
    // All is compared under this pairing now.
    if (issues.length === 0 && memory.former.size > 0) memory.former.clear();
  }
  await memory.tidy(takeTurns(cycle.assertOpen));
  return {
    files: memory.files.size + memory.moved.size,
    issues,
    folderSyncSupported: cycle.serverKnowsFolders && canChangeFolders(cycle),
  };
}

/**
 * The server answers while files are looked at. A first scan may take too long for its list. Where
 * there is no list, the scan ends with it: the next cycle must not read the same files beside it.
 */
async function lookAtBothSides(cycle: RunningCycle) {
  const begun = steadyTime();
  const listing = cycle.fileList();
  const withoutList = new AbortController();
  listing.catch((error) => withoutList.abort(error));
  const found = await scanFiles(cycle, () => {
    cycle.assertOpen();
    withoutList.signal.throwIfAborted();
  });
  const rows = await listing;
  const isOld = steadyTime() - begun > longestScan;
  return { rows: isOld ? await cycle.fileList() : rows, found };
}

/** Perhaps it was moved during the scan, which found it neither at its old place nor at the new one. */
async function isAnyMissing(
  { memory, modeFor, assertOpen }: RunningCycle,
  local: Listed["local"],
): Promise<boolean> {
  const turn = takeTurns(assertOpen, 100);
  for (const [file, away] of memory.whereabouts()) {
    const place = away ? away.to : file;
    if (place !== null && !local.has(place) && modeFor(file) === "two-way") return true;
    await turn();
  }
  return false;
}

/**
 * Mostly nothing has changed, and all that there is to do is to find that out. Both sides list
 * their files in the same order again: only what differs from `before` is looked up.
 */
async function areFilesInStep(
  { memory, assertOpen }: RunningCycle,
  { local, rows }: Listed,
  before: Listed | undefined,
): Promise<boolean> {
  const { files, sent } = memory;
  if (sent.size > 0 || files.size !== local.size || files.size !== rows.length) return false;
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

function isSameRow({ id, revision, path, size }: ServerFileRow, other: ServerFileRow | undefined) {
  return (
    other?.id === id && other.revision === revision && other.path === path && other.size === size
  );
}

/** The order decides what is kept: folders that have moved come first, and those that go last. */
async function bringSidesTogether(
  cycle: RunningCycle,
  sides: BothSides,
  { folders: here, isWhole }: LocalScan,
): Promise<SyncIssue[]> {
  const { files, former } = cycle.memory;
  if (await hasGoneBack(cycle, files, sides))
    throw new Error(
      "Your server has come back from an earlier backup. Local files are preserved. Pair this computer again, and both sides are compared anew.",
    );
  if (await hasGoneBack(cycle, former, sides)) former.clear();
  await settleSent(cycle, sides);
  tieMovedFiles(cycle, sides);
  await noteMovesOutside(cycle, sides);
  takeOverDoneMoves(cycle, sides);
  const folders = await prepareWorkspaceFolders(cycle, sides, here);
  passByLongNames(cycle, sides);
  tieMovedFiles(cycle, sides);
  const { authorized, issues: replayIssues } = await applyLocalOperations(cycle, sides);
  const syncsFolders = folders !== undefined && canChangeFolders(cycle);
  if (syncsFolders) await synchronizeWorkspaceFolders(folders);
  passByOtherSpellings(cycle, sides);
  await adoptMovedFiles(cycle, sides);
  if (syncsFolders) await trashRemovedFolders(folders);
  const moveIssues = await moveCycle(cycle, sides);
  const gone = suddenlyGone(cycle, sides, authorized);
  if (isWhole) assertNoMassDeletion(cycle, sides, gone);
  else cycle.waiting.add(gone);
  const issues = [...cycle.waiting.issues, ...moveIssues, ...replayIssues];
  await bringFilesTogether(cycle, sides, issues);
  if (syncsFolders) await finishWorkspaceFolders(folders);
  return issues;
}

function isSame(
  base: FileBase | undefined,
  local: LocalEntry | undefined,
  remote: ServerFileRow | undefined,
): boolean {
  return (
    base !== undefined &&
    !base.away &&
    local?.hash === base.hash &&
    remote?.id === base.id &&
    remote.revision === base.revision &&
    !isOtherSize(local, remote)
  );
}

/** A revision may have come again, with another content. */
function isOtherSize({ size }: LocalEntry, remote: ServerFileRow): boolean {
  return remote.size !== undefined && remote.size !== size;
}

/**
 * Only a server that has come back from a backup has earlier revisions than `before`. That stays known,
 * however far it goes on from there.
 */
async function hasGoneBack(
  { memory, assertOpen }: RunningCycle,
  before: Map<string, FileBase>,
  { local, remote }: BothSides,
): Promise<boolean> {
  const find = finder({ remote });
  const turn = takeTurns(assertOpen, 100);
  for (const [path, base] of before) {
    await turn();
    const { id, revision, hash } = base;
    if (revision === Number.MAX_SAFE_INTEGER) return true;
    const row = find(id, path);
    const here = local.get(path);
    const isOther = row?.revision === revision && here?.hash === hash && isOtherSize(here, row);
    if (!isOther && !(row && row.revision < revision)) continue;
    before.set(path, { ...base, revision: Number.MAX_SAFE_INTEGER });
    memory.save({ mustLast: true });
    return true;
  }
  return false;
}

/** Files that nobody trashed, and that are missing here alone. */
function suddenlyGone(
  { memory, modeFor }: RunningCycle,
  { local, remote }: BothSides,
  authorized: ReadonlySet<string>,
): string[] {
  const isGone = (path: string) => !local.has(path) && remote.has(path) && !authorized.has(path);
  return [...memory.files.keys()].filter((path) => isGone(path) && modeFor(path) === "two-way");
}

/** Many of them at once, and that stand nowhere else: perhaps a drive is missing. */
function assertNoMassDeletion({ memory }: RunningCycle, { local }: BothSides, gone: string[]) {
  if (gone.length <= 5) return;
  const contents = new Set([...local.values()].map(({ hash }) => hash));
  const count = gone.filter((path) => !contents.has(memory.files.get(path)!.hash)).length;
  if (count <= 5 || (count <= 20 && count <= memory.files.size / 5)) return;
  throw new Error(
    "Mass deletion paused. Restore local files or trash the intended files in the web app.",
  );
}

async function bringFilesTogether(
  cycle: RunningCycle,
  { local, remote }: BothSides,
  issues: SyncIssue[],
): Promise<void> {
  const {
    memory,
    knowledge: { setAside },
  } = cycle;
  const turn = takeTurns(cycle.assertOpen);
  const different: string[] = [];
  for (const [path, base] of memory.files) {
    await turn();
    if (!isSame(base, local.get(path), remote.get(path))) different.push(path);
  }
  for (const files of [remote, local])
    for (const path of files.keys()) if (!memory.files.has(path)) different.push(path);

  // The way into the Trash takes longer than any other step, and nobody waits for it.
  const isRemoved = (path: string) => memory.files.has(path) && !remote.has(path);
  const inTurn = [...different.filter((path) => !isRemoved(path)), ...different.filter(isRemoved)];
  const comesFromServer = (path: string) =>
    remote.get(path)?.revision !== memory.files.get(path)?.revision;
  const order = setAside.inOrder(inTurn);
  for (const [at, path] of order.entries()) {
    await turn();
    if (cycle.modeFor(path) !== "two-way") continue;
    const sides = { local: local.get(path), remote: remote.get(path) };
    const reason = openReason(cycle, path, sides) ?? setAside.reason(path, sides);
    if (reason) {
      issues.push({ path, error: reason });
      continue;
    }
    try {
      await decide(cycle, path, sides);
      setAside.done(path);
    } catch (error) {
      cycle.assertLocalCommit(); // or all others fail as well
      if (sides.local && hasLeft(cycle, path, error)) continue;
      const isOfDisk = isAboutOneEntry(error);
      if (!(isRefusedFile(error) || isTimeout(error) || isOfDisk)) {
        // A side without room has none for what else goes there, but the other one may.
        const isLike = (other: string) => comesFromServer(other) === comesFromServer(path);
        setAside.putLast([...order.slice(at + 1).filter(isLike), path]);
        throw named(error, path);
      }
      const isTaken = isOfDisk || (error as StatusError).status === 409;
      issues.push(setAside.add(path, sides, error, isTaken ? shortPause : pauseAfterRefusal));
    }
  }
}

/** The tab would save the file again, as a new one. */
function openReason(
  { options, root, memory }: RunningCycle,
  path: string,
  { local, remote }: Sides,
) {
  const base = memory.files.get(path);
  if (!local || remote || !base || !options.isOpen?.(safePath(root, path))) return undefined;
  return local.hash === base.hash
    ? "This was removed on the server. Close its tab, and it goes into the Trash here."
    : "This was removed on the server, and you have changed it here. Close its tab, and your version is synced under another name.";
}

type Sides = { local: LocalEntry | undefined; remote: ServerFileRow | undefined };

/**
 * What changes here is noted at once. What was sent is noted already: that it has arrived goes to the
 * disk with the next note.
 */
async function decide(cycle: RunningCycle, path: string, { local, remote }: Sides): Promise<void> {
  const { memory } = cycle;
  const base = memory.files.get(path);
  if (!remote) {
    if (!local) memory.forget(path);
    else if (!base) memory.agree(path, await send(cycle, path, local));
    else {
      await followRemoval(cycle, path, local);
      memory.save();
    }
    return;
  }
  const isChanged = base?.id !== remote.id || base.revision !== remote.revision;
  if (!local) {
    // Whatever has appeared since the scan waits for the next one.
    if (entryAt(safePath(cycle.root, path))) return;
    if (isChanged) return receive(cycle, remote);
    return removeThere(cycle, remote);
  }
  const agreed = (base ?? memory.former.get(path))?.hash;
  if (isChanged) return receive(cycle, remote, { agreed });
  if (local.hash !== base.hash) memory.agree(path, await send(cycle, path, local, remote));
}

/** What is saved while it is sent goes once more, as it is then. */
async function send(
  cycle: RunningCycle,
  path: string,
  local: LocalEntry,
  replaced?: ServerFileRow,
): Promise<FileBase> {
  const sendAs = (entry: LocalEntry) =>
    cycle.transferring(path, () => upload(cycle, path, entry, replaced));
  try {
    return await sendAs(local);
  } catch (error) {
    if (!isAboutOneEntry(error)) throw error;
    const now = await hashedFile(safePath(cycle.root, path), () => cycle.assertOpen());
    if (now.hash === local.hash) throw error;
    return sendAs(now);
  }
}

async function receive(
  cycle: RunningCycle,
  row: ServerFileRow,
  replaced?: Parameters<typeof download>[2],
): Promise<void> {
  const { id, revision, path } = row;
  const hash = await cycle.transferring(path, () => download(cycle, row, replaced));
  if (hash === null) return;
  cycle.memory.agree(path, { id, revision, hash });
  cycle.memory.save();
}
