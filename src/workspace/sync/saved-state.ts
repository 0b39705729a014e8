// The saved state of sync, looked at before the first cycle after a start. What makes no sense counts as
// none: both sides are compared by their contents.

import { isRecord } from "../../core/model/is-record";
import { isWorkspacePath } from "../../core/model/workspace-path";
import { folderPath } from "../folder-path";
import { takeTurns } from "../turns";
import { isRevision, isServerId } from "./file-list";
import { savedDirectoryProof, workspaceRootProof } from "./folders/directory-generation";
import { replaceReceipts } from "./folders/prepare-folders";
import type { RunningCycle } from "./running-cycle";
import type { SyncMemory } from "./sync-memory";
import type { FileBase, FolderReceipt } from "./sync-state";

const mostFolders = 10_000;
const longestKey = 65_536; // in UTF-16 units

export async function checkSavedState(cycle: RunningCycle): Promise<void> {
  const { memory, knowledge } = cycle;
  if (knowledge.isStateChecked) return;
  if (!((await areFilesValid(cycle)) && areFoldersValid(cycle))) memory.clear();
  knowledge.isStateChecked = true;
}

async function areFilesValid({ memory, assertOpen }: RunningCycle): Promise<boolean> {
  const turn = takeTurns(assertOpen, 100);
  for (const [file, base] of memory.files) {
    await turn();
    if (!isWorkspacePath(file) || !validBase(base)) return false;
  }
  return true;
}

function areFoldersValid(cycle: RunningCycle): boolean {
  const { folderHead: head, folders } = cycle.memory;
  if (!head) return true;
  const { version, identityOnly, namespace, rootId, selectionKey } = head;
  const isRight =
    (version === 1 || (version === 2 && typeof identityOnly === "boolean")) &&
    namespace === cycle.config.remoteFolder &&
    (identityOnly ? rootId === null : isServerId(rootId)) &&
    typeof selectionKey === "string" &&
    selectionKey.length <= longestKey &&
    folders.size <= mostFolders &&
    !(identityOnly && head.pendingMove);
  if (!isRight) return false;
  try {
    if (version === 2) workspaceRootProof(head.generation);
    checkReceipts(cycle.memory);
    return true;
  } catch {
    return false;
  }
}

/** Fails for what no sync has saved, and brings what an older one has saved into today's form. */
function checkReceipts({ folders, folderHead }: SyncMemory): void {
  const ids = new Set<string>();
  const receipts = new Map<string, FolderReceipt>();
  for (const [relative, { id, identity, birthNs }] of folders) {
    folderPath(relative);
    if (!isServerId(id) || ids.has(id))
      throw new Error(`The saved folder “${relative}” is no folder of a server.`);
    ids.add(id);
    // An older record has no creation times. Those of today's folders are as good.
    const proof = { identity, birthNs: folderHead?.version === 1 ? null : birthNs };
    receipts.set(relative, { id, ...savedDirectoryProof(proof) });
  }
  replaceReceipts(folders, receipts);
}

/** Other versions may have written more than that, which nobody reads. */
function validBase(value: unknown): value is FileBase {
  if (!isRecord(value)) return false;
  const { id, revision, hash, away } = value;
  return (
    isServerId(id) &&
    isRevision(revision) &&
    typeof hash === "string" &&
    /^[0-9a-f]{64}$/.test(hash) &&
    (away === undefined || isAway(away))
  );
}

function isAway(value: unknown): boolean {
  if (!isRecord(value)) return false;
  return value.to === null || typeof value.to === "string";
}
