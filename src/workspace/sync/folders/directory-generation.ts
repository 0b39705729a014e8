// Proof that a folder is the very one that was synced before, and not another that has taken
// its place: an empty mount point, for example, must not count as "everything was deleted".
// A folder is known by its number on the disk and its creation time: the number of the disk may
// be another one after each start. Whether the file system really keeps creation times is tried
// once, when sync begins with a workspace.

import {
  closeSync,
  fstatSync,
  fsyncSync,
  lstatSync,
  openSync,
  realpathSync,
  rmSync,
  writeSync,
} from "node:fs";
import type { BigIntStats } from "node:fs";
import { randomBytes } from "node:crypto";
import path from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { quietly } from "../../../core/files/quietly";
import { isRecord } from "../../../core/model/is-record";
import { entryIdentity } from "../../entry-identity";
import type { DirectoryProof } from "../sync-state";

/** One look at a folder. Numbers are decimal texts of 64 bits. */
export type DirectoryStamp = DirectoryProof & {
  device: string;
  /** The last change of its status, in nanoseconds since 1970. */
  changeNs: string;
};

/** Older states have the number of the disk before it. */
const identityForm = /^(?:\d{1,24}:)?0*([1-9]\d{0,23})$/;
const birthForm = /^[1-9]\d{0,29}$/;
const clockStep = 100; // ms

/** What pauses sync until somebody has looked at it. */
export function generationAttention(message: string): Error {
  return Object.assign(new Error(`${message} Local files and saved sync receipts are preserved.`), {
    code: "SYNC_WORKSPACE_ATTENTION",
  });
}

export function directoryStamp(status: BigIntStats | undefined): DirectoryStamp {
  if (!status?.isDirectory() || status.ino <= 0n)
    throw generationAttention("The sync directory identity could not be read.");
  return {
    identity: String(status.ino),
    device: String(status.dev),
    birthNs: status.birthtimeNs > 0n ? String(status.birthtimeNs) : null,
    changeNs: String(status.ctimeNs),
  };
}

export function savedDirectoryProof(value: unknown): DirectoryProof {
  const { identity, birthNs, ...others } = isRecord(value) ? value : {};
  const [, number] = (typeof identity === "string" && identityForm.exec(identity)) || [];
  const isBirth = birthNs === null || (typeof birthNs === "string" && birthForm.test(birthNs));
  if (!number || !isBirth || Object.keys(others).length > 0)
    throw generationAttention("The saved directory generation is invalid.");
  return { identity: number, birthNs };
}

/** Without a creation time on both sides, nothing is proven. */
export function isSameDirectory(one: DirectoryProof, other: DirectoryProof | undefined): boolean {
  return one.identity === other?.identity && one.birthNs !== null && one.birthNs === other.birthNs;
}

export function readRoot(root: string): DirectoryStamp {
  const status = lstatSync(root, { bigint: true, throwIfNoEntry: false });
  if (status && realpathSync.native(root) !== root)
    throw generationAttention("The sync directory path is linked or changed.");
  return directoryStamp(status);
}

export function workspaceRootProof(value: unknown): DirectoryProof {
  if (!isRecord(value) || Object.keys(value).some((name) => name !== "root"))
    throw generationAttention("The saved workspace generation is invalid.");
  const proof = savedDirectoryProof(value.root);
  if (proof.birthNs === null)
    throw generationAttention("The saved workspace creation metadata was not verified.");
  return proof;
}

export function assertWorkspaceRoot(root: string, proof: DirectoryProof): void {
  if (!isSameDirectory(proof, readRoot(root)))
    throw generationAttention(
      "The local workspace identity changed or can no longer be verified. Restore the original folder or pair this folder again.",
    );
}

/**
 * Makes a private file in the workspace and looks whether its creation time stays while its
 * time of change moves on. Without that, a new folder could not be told from the old one.
 */
export async function verifyRootCreationTime(
  root: string,
  assertCurrent: () => void,
): Promise<DirectoryProof> {
  assertCurrent();
  const before = readRoot(root);
  const marker = path.join(root, `.tamwick-generation-${crypto.randomUUID()}`);
  await pause(clockStep);
  assertCurrent();
  if (readRoot(root).identity !== before.identity)
    throw generationAttention("The sync directory changed before identity verification.");

  const file = openSync(marker, "wx", 0o600);
  const made = fstatSync(file, { bigint: true });
  try {
    if (!made.isFile() || made.nlink !== 1n)
      throw generationAttention("The private identity marker could not be verified.");
    writeSync(file, randomBytes(32));
    fsyncSync(file);
    await pause(clockStep);
    assertCurrent();
    const after = readRoot(root);
    if (after.identity !== before.identity)
      throw generationAttention("The sync directory changed during identity verification.");
    const { identity, birthNs, changeNs } = after;
    if (birthNs === null || birthNs !== before.birthNs || birthNs === changeNs)
      throw generationAttention(
        "The sync folder does not provide verifiable creation metadata. Use a supported local folder before syncing.",
      );
    return { identity, birthNs };
  } finally {
    quietly(() => closeSync(file));
    quietly(() => removeMarker(marker, made, { root, identity: before.identity }));
  }
}

function removeMarker(
  marker: string,
  made: BigIntStats,
  { root, identity }: { root: string; identity: string },
) {
  const there = lstatSync(marker, { bigint: true });
  const isOurs =
    there.isFile() && there.nlink === 1n && entryIdentity(there) === entryIdentity(made);
  if (isOurs && readRoot(root).identity === identity) rmSync(marker);
}
