// The earlier versions of files follow them when they are moved, trashed, restored or
// copied over. The records of a file's versions lie in a folder named after its path; the
// earlier bytes lie in hidden folders of the workspace, which move along with the folder
// they are in. So both the names of the folders and the places in the records change.
//
// All of it is planned before the move and written down with it. After the move the plan
// can be carried out again and again until it is done. Nothing is ever removed: former
// folders of records are kept in an archive.

import { lstatSync, readdirSync, renameSync } from "node:fs";
import path from "node:path";
import { atomicFile, removeUnfinishedFiles } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { readRegularFile } from "../../core/files/read-regular-file";
import { sha256 } from "../../core/files/sha256";
import { syncFolder } from "../../core/files/sync-folder";
import {
  historyKey,
  isId,
  isRecordName,
  readRecord,
  readVersionEntries,
  recordName,
  type VersionEntry,
  type VersionRecord,
} from "../../core/store/version-history";
import { takeTurns } from "../turns";
import { privateHistoryDirectory } from "./private-history-directory";
import type {
  HistoryRelocation,
  WorkspaceHistoryPlan,
  WorkspaceOperation,
} from "./workspace-operation";

const mostRecords = 5_000; // in the folder of one file
const largestPlan = 16 * 1024 * 1024; // bytes
const markerName = ".tamwick-operation.json";
const largestMarker = 1_024; // bytes

/** Where versions and workspace are; the store fits. */
export type HistoryPlaces = { workspace: string; recoveryDirectory: string };

type MovingFiles = {
  /** Workspace paths of the files that move. */
  files: readonly string[];
  /** Workspace paths of the hidden folders with earlier versions that move along. */
  saves: readonly string[];
};

type Operation = Pick<WorkspaceOperation, "id" | "source" | "destination" | "directory">;

export async function prepareWorkspaceHistory(
  store: HistoryPlaces,
  { files, saves }: MovingFiles,
  { id, source, destination, directory }: Operation,
): Promise<WorkspaceHistoryPlan> {
  if (!isId(id)) throw new Error("Invalid file-operation identity.");
  const plan: WorkspaceHistoryPlan = { version: 1, id, source, destination, directory, plans: [] };
  const versions = path.join(store.recoveryDirectory, "versions");
  const known = new Set(entryAt(versions) ? readdirSync(versions) : []);
  if (known.size === 0) return plan;

  const turn = takeTurns();
  const [from, to] = [source, destination].map((place) => path.join(store.workspace, place));
  const isBelow = (file: string, folder: string) => file.startsWith(folder + path.sep);
  /** Where a file is after the move. */
  const moved = (file: string) =>
    file === from || isBelow(file, from!) ? to + file.slice(from!.length) : file;
  const planned = new Set<string>();
  const relocate = (target: string) => {
    const newTarget = moved(target);
    const [key, newKey] = [historyKey(target), historyKey(newTarget)];
    if ((!known.has(key) && !known.has(newKey)) || planned.has(key)) return;
    planned.add(key);
    const stamp = known.has(key) ? folderStamp(path.join(versions, key)) : null;
    // The hidden folders beside a file stay when it moves alone.
    const placeOf = directory ? moved : (place: string) => place;
    const entries = readVersionEntries(store, target, { complete: true }).map((entry) =>
      relocatedRecord(entry, { id, key, newTarget, placeOf, store }),
    );
    // Once another program has moved the folder, the versions in it have lost sight of their file.
    const follows = newTarget !== target || entries.some(({ previous }) => isBelow(previous, to!));
    if (follows) plan.plans.push({ target, newTarget, key, newKey, stamp, entries });
  };

  for (const file of files) {
    await turn();
    relocate(path.join(store.workspace, file));
  }
  // Files that were moved out of the folder before have left their versions in it.
  const followed = new Set(plan.plans.flatMap(({ entries }) => entries.map((entry) => entry.id)));
  const left = saves.map(idOfSave).filter((id) => !followed.has(id));
  if (directory)
    for (const target of (await ownersOf(new Set(left), versions)).values()) {
      await turn();
      relocate(target);
    }

  if (Buffer.byteLength(JSON.stringify(plan)) > largestPlan)
    throw new Error(
      "This folder has too much version history for a single move. Move smaller folders instead.",
    );
  return plan;
}

/** The version that a hidden folder of the workspace holds. */
export function idOfSave(folder: string): string {
  return path.basename(folder).slice(".tamwick-save-".length, -"-abcdef".length);
}

/** The files that versions belong to, by the versions' ids. Those without a record have none. */
export async function ownersOf(
  ids: ReadonlySet<string>,
  versions: string,
): Promise<Map<string, string>> {
  const owners = new Map<string, string>();
  if (ids.size === 0 || !entryAt(versions)) return owners;
  const turn = takeTurns();
  for (const key of readdirSync(versions)) {
    await turn();
    const folder = path.join(versions, key);
    if (!entryAt(folder)?.isDirectory()) continue;
    for (const name of readdirSync(folder)) {
      const id = name.slice(14, 50);
      if (!isRecordName(name) || !ids.has(id)) continue;
      const target = readRecord(path.join(folder, name), { complete: true })?.target;
      if (target !== undefined && historyKey(target) === key) owners.set(id, target);
    }
  }
  return owners;
}

type Relocation = {
  id: string;
  key: string;
  newTarget: string;
  /** Where something in the workspace is after the move. */
  placeOf: (place: string) => string;
  store: HistoryPlaces;
};

function relocatedRecord(
  entry: VersionEntry,
  { id: relocation, key, newTarget, placeOf, store }: Relocation,
): VersionRecord {
  if ("legacy" in entry) {
    const legacyName = path.basename(entry.previous);
    return {
      version: 2,
      id: entry.id,
      created: entry.created,
      bytes: entry.bytes,
      sha256: sha256(readRegularFile(entry.previous)),
      target: newTarget,
      storage: "legacy-archive",
      relocation,
      legacyOwner: key,
      legacyName,
      previous: path.join(archiveOf(store, relocation), key, legacyName),
    };
  }
  if (entry.storage === "legacy-archive") return { ...entry, target: newTarget };
  return {
    ...entry,
    version: 2,
    target: newTarget,
    previous: placeOf(entry.previous),
    previousOwner: placeOf(entry.previousOwner ?? entry.target),
  };
}

function archiveOf(store: HistoryPlaces, id: string): string {
  return path.join(store.recoveryDirectory, "history-relocations", id);
}

/** Changes with every record. */
function folderStamp(folder: string): string {
  const status = lstatSync(folder, { bigint: true });
  if (!status.isDirectory()) throw new Error("The version history folder changed.");
  const names = readdirSync(folder).sort();
  if (names.length > mostRecords)
    throw new Error("This file has too many history records to move safely.");
  const rows = names.map((name) => {
    const entry = lstatSync(path.join(folder, name), { bigint: true });
    if (!entry.isFile()) throw new Error("The version history contains an unsupported entry.");
    const { ino, dev, size, mtimeNs, ctimeNs } = entry;
    return [name, ...[ino, dev, size, mtimeNs, ctimeNs].map(String)];
  });
  return sha256(JSON.stringify([`${status.ino}`, `${status.dev}`, rows]));
}

/** Fails when somebody saved one of the files since the plan was made. */
export async function assertWorkspaceHistory(
  store: HistoryPlaces,
  { plans }: WorkspaceHistoryPlan,
): Promise<void> {
  const turn = takeTurns();
  for (const { key, stamp } of plans) {
    await turn();
    const folder = path.join(store.recoveryDirectory, "versions", key);
    if ((entryAt(folder) ? folderStamp(folder) : null) !== stamp)
      throw new Error("Version history changed. Close the affected file and try again.");
  }
}

/** From then on the plan can only be finished. */
export function hasBegunHistory(
  store: HistoryPlaces,
  plan: WorkspaceHistoryPlan | undefined,
): boolean {
  return plan !== undefined && entryAt(archiveOf(store, plan.id)) !== undefined;
}

/** Carries the plan out, or goes on where it was interrupted. */
export async function finishWorkspaceHistory(
  store: HistoryPlaces,
  plan: WorkspaceHistoryPlan,
): Promise<{ files: number; versions: number }> {
  if (plan.plans.length === 0) return { files: 0, versions: 0 };
  const archive = privateHistoryDirectory(
    store.recoveryDirectory,
    `history-relocations/${plan.id}`,
  );
  const versions = privateHistoryDirectory(store.recoveryDirectory, "versions");
  const turn = takeTurns();
  for (const relocation of plan.plans) {
    await turn();
    archiveFormer(relocation, versions, archive);
    publishRecords(relocation, plan.id, versions, archive);
  }
  syncFolder(versions);
  return {
    files: plan.plans.length,
    versions: plan.plans.reduce((sum, { entries }) => sum + entries.length, 0),
  };
}

/** A file that came into the old place since then has versions of its own. They stay with it. */
function archiveFormer({ key, stamp }: HistoryRelocation, versions: string, archive: string) {
  if (stamp === null || entryAt(path.join(archive, key))) return;
  const former = path.join(versions, key);
  if (entryAt(former) && isStill(former, stamp)) renameSync(former, path.join(archive, key));
}

function isStill(folder: string, stamp: string): boolean {
  try {
    return folderStamp(folder) === stamp;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).syscall) throw error;
    return false; // there is something in it that no plan was made with
  }
}

/**
 * The new folder of records appears in one step, whole. Where the moved file was saved before
 * that, after a crash, the records join those of its new versions.
 */
function publishRecords(
  { newKey, entries }: HistoryRelocation,
  id: string,
  versions: string,
  archive: string,
) {
  const folder = path.join(versions, newKey);
  const aside = path.join(archive, `destination-${newKey}`);
  if (entryAt(folder) && isMadeBy(id, folder)) return;
  if (entryAt(folder) && !entryAt(aside)) renameSync(folder, aside);
  const isSaved = entryAt(folder) !== undefined;
  const prepared = isSaved ? folder : privateHistoryDirectory(archive, `new-${newKey}`);
  for (const entry of entries)
    atomicFile(path.join(prepared, recordName(entry)), JSON.stringify(entry));
  atomicFile(path.join(prepared, markerName), JSON.stringify({ version: 1, id }));
  removeUnfinishedFiles(prepared);
  syncFolder(prepared);
  if (!isSaved) renameSync(prepared, folder);
}

/** Whether this operation has put the folder there. */
function isMadeBy(id: string, folder: string): boolean {
  try {
    const marker = readRegularFile(path.join(folder, markerName), { maxBytes: largestMarker - 1 });
    return (JSON.parse(marker.toString()) as { id?: unknown }).id === id;
  } catch {
    return false;
  }
}
