// The earlier versions of a file. Their bytes lie in hidden folders beside the
// file, where saving left them; a small record for each lies in the data
// directory, in a folder of the file's own. Records and folders are also moved
// by the file actions, and lie where users and other programs can reach them:
// what doesn't fit together exactly is no version.

import { readdirSync, renameSync, rmSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../files/atomic-file";
import type { RetireEntry } from "../files/commit-document-file";
import { entryAt } from "../files/entry-at";
import { fileError } from "../files/file-error";
import { makeFolder } from "../files/make-folder";
import { operationPath } from "../files/operation-path";
import {
  defaultMaxBytes,
  isSameFile,
  readRegularFile,
  type FileStamp,
} from "../files/read-regular-file";
import { makeStage, newCommit, previousOf, type Commit } from "../files/save-stage";
import { quietly } from "../files/quietly";
import { sha256 } from "../files/sha256";
import type { FileVersion } from "../model/document-session";

const mostLookedAt = 1_000;
const mostShown = 100;
const largestRecord = 8_192; // bytes

type Places = { recoveryDirectory: string; workspace: string };

type KeptFile = {
  id: string;
  /** The file that this was an earlier version of. */
  target: string;
  /** Where its bytes are. */
  previous: string;
  /** In bytes. */
  bytes: number;
  /** Milliseconds since 1970. */
  created: number;
};

export type VersionRecord = KeptFile & {
  /** 2 once a file action has moved the file. */
  version: 1 | 2;
  sha256: string;
  /** The file that the hidden folder stands beside after a move. */
  previousOwner?: string;
  storage?: "legacy-archive";
  relocation?: string;
  legacyOwner?: string;
  legacyName?: string;
};

/** A copy kept by an older version of the application, without a record. */
type LegacyVersion = KeptFile & { legacy: true };

export type VersionEntry = VersionRecord | LegacyVersion;

const idPattern = "[0-9a-f-]{36}";
export const isId = matcher(idPattern);
export const isHash = matcher("[0-9a-f]{64}");
export const isRecordName = matcher(`\\d{13}-${idPattern}\\.json`);
const isLegacyName = matcher(`\\d{13}-${idPattern}\\.[A-Za-z0-9]+`);

/** The name of a file's folder of records. */
export function historyKey(target: string): string {
  return sha256(target);
}

export function recordName({ created, id }: { created: number; id: string }): string {
  return `${String(created).padStart(13, "0")}-${id}.json`;
}

/** A file's folder of records. It may not exist. */
export function historyFolder(recoveryDirectory: string, target: string): string {
  return path.join(recoveryDirectory, "versions", historyKey(target));
}

export function recordVersion(recoveryDirectory: string, entry: RetireEntry): void {
  const folder = historyFolder(recoveryDirectory, entry.target);
  makeFolder(folder);
  atomicFile(path.join(folder, recordName(entry)), JSON.stringify({ version: 1, ...entry }));
}

/**
 * Makes a file that has to give way an earlier version of what takes its place, if it still is the
 * one that was looked at. Gives where it is.
 */
export function retireToVersions(
  recoveryDirectory: string,
  target: string,
  { stamp, ...known }: Pick<RetireEntry, "sha256" | "bytes"> & { stamp: FileStamp },
): string {
  const commit = newCommit(target);
  const { id, created } = commit;
  const previous = previousOf(commit);
  const stage = makeStage(commit);
  try {
    const standing = entryAt(stage.target);
    if (!standing || !isSameFile(standing, stamp))
      throw fileError("FILE_CHANGED", "Another program saved this file at the same moment.");
    recordVersion(recoveryDirectory, { id, target, previous, created, ...known });
    renameSync(stage.target, stage.previous);
    return previous;
  } catch (error) {
    quietly(() => stage.remove());
    throw error;
  } finally {
    stage.close();
  }
}

export function dropVersionRecord(
  recoveryDirectory: string,
  commit: Pick<Commit, "target" | "created" | "id">,
): void {
  const folder = historyFolder(recoveryDirectory, commit.target);
  rmSync(path.join(folder, recordName(commit)), { force: true });
}

/**
 * All versions whose bytes are still there, newest first. A record that can't be read at this
 * moment is left out, or with `complete` fails the whole list: whoever moves the records must
 * not lose one of them.
 */
export function readVersionEntries(
  store: Places,
  target: string,
  { complete = false } = {},
): VersionEntry[] {
  const folder = historyFolder(store.recoveryDirectory, target);
  const status = entryAt(folder);
  if (!status) return [];
  if (!status.isDirectory())
    throw new Error("The version history folder changed. Your files are preserved.");
  const names = readdirSync(folder).sort();

  const legacy = names
    .filter((name) => isLegacyName(name) && path.extname(name) === path.extname(target))
    .slice(-mostLookedAt)
    .map((name) => legacyVersion(path.join(folder, name), target));
  const recorded = names
    .filter(isRecordName)
    .slice(-mostLookedAt)
    .map((name) => readRecord(path.join(folder, name), { complete }))
    .filter((record) => record?.target === target && isConsistent(record, store));

  return [...legacy, ...recorded]
    .filter((entry) => entry !== undefined)
    .filter(({ previous, bytes }) => sizeOfKept(previous) === bytes)
    .sort((one, other) => other.created - one.created || (one.id < other.id ? 1 : -1));
}

/** What pages need to know of them. */
export function shownVersions(entries: readonly VersionEntry[]): FileVersion[] {
  return entries.slice(0, mostShown).map(({ id, created, bytes }) => ({ id, created, bytes }));
}

function legacyVersion(previous: string, target: string): LegacyVersion | undefined {
  const name = path.basename(previous);
  const bytes = sizeOfKept(previous);
  if (bytes === undefined || bytes > defaultMaxBytes) return undefined;
  return {
    id: name.slice(14, 50),
    created: Number(name.slice(0, 13)),
    bytes,
    previous,
    target,
    legacy: true,
  };
}

function sizeOfKept(previous: string): number | undefined {
  const status = entryAt(previous);
  return status?.isFile() ? status.size : undefined;
}

/** Nothing where there is no sound record: it is no version then, and the others still are. */
export function readRecord(filename: string, { complete = false } = {}): VersionRecord | undefined {
  try {
    const record = JSON.parse(
      readRegularFile(filename, { maxBytes: largestRecord }).toString(),
    ) as VersionRecord;
    return isVersionRecord(record) && recordName(record) === path.basename(filename)
      ? record
      : undefined;
  } catch (error) {
    // A damaged record is only a text that makes no sense. Failures of the disk have a code.
    if (complete && (error as NodeJS.ErrnoException).code) throw error;
    return undefined;
  }
}

export function isVersionRecord(value: unknown): value is VersionRecord {
  const record = value as VersionRecord | null;
  return (
    (record?.version === 1 || record?.version === 2) &&
    isId(record.id) &&
    isCount(record.created) &&
    isCount(record.bytes) &&
    isHash(record.sha256) &&
    typeof record.target === "string" &&
    typeof record.previous === "string"
  );
}

function isConsistent(record: VersionRecord, store: Places): boolean {
  const folder = path.dirname(record.previous);
  const folders =
    record.storage === "legacy-archive"
      ? [folder, path.dirname(folder), path.dirname(path.dirname(folder))]
      : [folder];
  return fitsPlace(record, store) && folders.every(isRealFolder);
}

/**
 * Whether a record's bytes would lie where only a save or a file action of ours can put
 * them. What is there now, it doesn't tell.
 */
export function fitsPlace(record: VersionRecord, store: Places): boolean {
  if (record.storage === "legacy-archive") return fitsArchive(record, store.recoveryDirectory);
  const owner = record.version === 1 ? record.target : record.previousOwner;
  if (!owner || (record.version === 2 && !isWorkspaceFile(owner, store.workspace))) return false;
  const stage = path.dirname(record.previous);
  return (
    path.dirname(stage) === path.dirname(owner) &&
    matcher(`\\.tamwick-save-${record.id}-[A-Za-z0-9]{6}`)(path.basename(stage)) &&
    path.basename(record.previous) === `previous${path.extname(owner)}`
  );
}

function fitsArchive(record: VersionRecord, recoveryDirectory: string): boolean {
  const { relocation, legacyOwner, legacyName, id, created, previous } = record;
  if (!isId(relocation) || !isHash(legacyOwner) || !isLegacyName(legacyName)) return false;
  return (
    legacyName.slice(14, 50) === id &&
    Number(legacyName.slice(0, 13)) === created &&
    previous ===
      path.join(recoveryDirectory, "history-relocations", relocation, legacyOwner, legacyName)
  );
}

/** Also a trashed one, which lies in a private folder. */
export function isWorkspaceFile(file: string, workspace: string): boolean {
  const relative = path.relative(workspace, file).split(path.sep).join("/");
  const isPrivate = relative.includes(".tamwick-fileop-");
  try {
    return operationPath(workspace, relative, isPrivate ? [relative] : []) === file;
  } catch {
    return false;
  }
}

function isRealFolder(folder: string): boolean {
  return entryAt(folder)?.isDirectory() ?? false;
}

function isCount(value: unknown): boolean {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

function matcher(pattern: string) {
  const whole = new RegExp(`^${pattern}$`);
  return (value: unknown): value is string => typeof value === "string" && whole.test(value);
}
