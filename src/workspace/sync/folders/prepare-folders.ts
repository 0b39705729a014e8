// The folder step before anything changes in a cycle: proves that the workspace and its
// folders are those of the saved state, reads the server's folders, and carries moved
// folders over, so that their files keep their places in it.

import { sha256 } from "../../../core/files/sha256";
import { listFilesAnew } from "../remote-files";
import type { SyncMemory } from "../sync-memory";
import type { FolderRow } from "../server-rows";
import type { DirectoryProof, FolderReceipt } from "../sync-state";
import type { RunningCycle } from "../running-cycle";
import type { BothSides } from "../workspace-sync";
import {
  assertWorkspaceRoot,
  generationAttention,
  isSameDirectory,
  readRoot,
  verifyRootCreationTime,
  workspaceRootProof,
} from "./directory-generation";
import {
  isWithin,
  parentOf,
  parentPaths,
  placesByProof,
  proofKey,
  selectedRoot,
  selectedRows,
  workspaceRows,
  type FolderContext,
} from "./folder-context";
import { readSyncFolders } from "./folder-rows";
import { folderRole, type LocalFolders } from "./local-folders";
import { assertCanFinishPending, prepareWorkspaceFolderMoves, finishPending } from "./move-folders";

/**
 * `here` are the folders that the scan has found. Gives nothing where the server knows no
 * folders, or none takes part in sync.
 */
export async function prepareWorkspaceFolders(
  cycle: RunningCycle,
  sides: BothSides,
  here: LocalFolders,
): Promise<FolderContext | undefined> {
  const { memory, selections } = cycle;
  const head = memory.folderHead;
  assertCanFinishPending(cycle);
  const isEnabled = selections.some(({ mode }) => mode !== "off");

  if (!cycle.serverKnowsFolders) {
    if (head && !head.identityOnly)
      throw new Error(
        "The server no longer supplies folder identity receipts. Sync is paused; local folders are preserved. Update your server, or pair this computer again to sync without folders.",
      );
    passByStrays(cycle, sides);
    if (isEnabled) await rememberLocalFolders(cycle, sides, here);
    return undefined;
  }

  const rows = await readSyncFolders(cycle);
  const root = selectedRoot(cycle, rows);
  const listed = workspaceRows(cycle, rows);
  cycle.passByOddRules(listed.keys());
  // Another computer may have moved a folder since the files were listed.
  const isListed = (folder: string) => folder === "" || listed.has(folder);
  if (![...sides.remote.keys()].map(parentOf).every(isListed)) await listFilesAnew(cycle, sides);
  const there = selectedRows(cycle, rows);
  cycle.activeWorkspaceRoot = root && { id: root.id, path: root.path };
  if (!isEnabled) return undefined;

  // What was synced under other rules, and still is, is followed to where it is now.
  for (const folder of [...memory.folders.keys()])
    if (folderRole(cycle, folder) !== "sync" && !cycle.waiting.has(folder))
      memory.folders.delete(folder);
  passByStrayFolders(cycle, { rows, here, there });
  passByStrays(cycle, sides);
  passBySharedNames(cycle, sides, here, there);
  await prepareWorkspaceGeneration(cycle, { sides, here });
  const missing = head?.identityOnly && missingFiles(cycle, sides).next().value;
  if (missing)
    throw generationAttention(
      `Server folder support changed while tracked local files are missing. Restore the copies before syncing. “${missing}” is one of them: pair this computer again to get it from the server.`,
    );
  if (head?.identityOnly) memory.folders.clear();
  noteRoot(cycle, root);
  memory.save();
  const context: FolderContext = {
    cycle,
    sides,
    here,
    there,
    root,
    removedHere: new Map(),
    removedThere: new Map(),
  };
  if (canChangeFolders(cycle)) {
    await finishPending(context);
    passByMissingFolders(context);
    await prepareWorkspaceFolderMoves(context);
  }
  return context;
}

/** From here on, the saved folders are those of this one on the server, and of the workspace as it is. */
export function noteRoot(
  { memory, config, chosen, activeWorkspaceGeneration }: RunningCycle,
  root: FolderRow | undefined,
): void {
  memory.folderHead = root && {
    ...memory.folderHead,
    version: 2,
    identityOnly: false,
    namespace: config.remoteFolder,
    rootId: root.id,
    selectionKey: JSON.stringify(chosen),
    generation: { root: activeWorkspaceGeneration! },
  };
}

/** Whether both sides still have the folders that they had, each at its place. */
export async function areFoldersInStep(cycle: RunningCycle, here: LocalFolders): Promise<boolean> {
  const { folderHead, folders } = cycle.memory;
  const isUsual =
    folderHead?.version === 2 &&
    !folderHead.identityOnly &&
    !folderHead.pendingMove &&
    folderHead.selectionKey === JSON.stringify(cycle.chosen);
  if (!cycle.serverKnowsFolders || !isUsual) return false;
  const rows = await readSyncFolders(cycle);
  cycle.assertLocalCommit();
  selectedRoot(cycle, rows);
  const there = selectedRows(cycle, rows);
  const isSame = ([relative, stamp]: [string, DirectoryProof]) => {
    const receipt = folders.get(relative);
    return receipt?.id === there.get(relative)?.id && !!receipt && isSameDirectory(receipt, stamp);
  };
  return folders.size === here.size && there.size === here.size && [...here].every(isSame);
}

export function canChangeFolders(cycle: RunningCycle): boolean {
  return cycle.selections.some(({ mode }) => mode === "two-way");
}

/** The workspace folder, which is proven when sync begins with it and stays the same from then on. */
async function prepareWorkspaceGeneration(
  cycle: RunningCycle,
  { sides, here }: { sides: BothSides; here: LocalFolders },
): Promise<DirectoryProof> {
  const { memory, root } = cycle;
  if (memory.files.size > 100_000)
    throw generationAttention("The saved file list exceeds the safe sync limit.");
  const head = memory.folderHead;
  let proof: DirectoryProof;
  if (head?.version === 2) {
    proof = workspaceRootProof(head.generation);
    assertWorkspaceRoot(root, proof);
  } else {
    completeOlderReceipts(memory, here);
    assertLegacyCopies(cycle, sides);
    proof = await verifyRootCreationTime(root, () => cycle.assertLocalCommit());
  }
  cycle.activeWorkspaceGeneration = proof;
  cycle.assertLocalCommit();

  const { device } = readRoot(root);
  for (const [folder, stamp] of here)
    if (stamp.device !== device || stamp.birthNs === null)
      cycle.waiting.addInDoubt(
        folder,
        "A selected folder crosses an unverified filesystem boundary. Its files are preserved. Keep them in an ordinary folder, or choose “Keep on this computer” for this one in the connection settings.",
      );
  return proof;
}

function completeOlderReceipts({ folders }: SyncMemory, here: LocalFolders) {
  const births = new Map([...here.values()].map(({ identity, birthNs }) => [identity, birthNs]));
  for (const [relative, receipt] of folders) {
    const birthNs = receipt.birthNs ?? births.get(receipt.identity) ?? null;
    folders.set(relative, { ...receipt, birthNs });
  }
}

/** Before the root was ever proven, missing files could mean that another folder is in its place. */
function assertLegacyCopies(cycle: RunningCycle, sides: BothSides) {
  const missing = missingFiles(cycle, sides).next().value;
  if (missing)
    throw generationAttention(
      `Previously synced local files are missing while this older connection is being verified. Restore the copies, or remove the intended files in server Files before syncing. “${missing}” is one of them.`,
    );
}

/** Files that are gone here, and nobody knows where to, while the server still has them. */
function* missingFiles(
  { memory, modeFor }: RunningCycle,
  { local, remote }: BothSides,
): Generator<string, undefined> {
  for (const [file, { id, away }] of memory.files)
    if (!away && !local.has(file) && remote.get(file)?.id === id && modeFor(file) === "two-way")
      yield file;
  return undefined;
}

/**
 * A folder that is gone while its files were not moved or trashed here: an unplugged drive looks
 * just like that, so it waits. Once there is a folder again, its files come back to it.
 */
function passByMissingFolders({ cycle, sides, here, there }: FolderContext) {
  const { memory, waiting } = cycle;
  const places = placesByProof(here);
  const gone = new Map([...memory.folders].filter(([, receipt]) => !places.has(proofKey(receipt))));
  if (gone.size === 0) return;
  for (const file of [...missingFiles(cycle, sides)]) {
    if (!gone.has(parentOf(file))) continue; // it has moved along with its own folder
    const folder = parentPaths(file).find((parent) => gone.has(parent))!;
    if (here.has(folder)) memory.files.delete(file);
    else if (there.get(folder)?.id === gone.get(folder)!.id)
      waiting.addInDoubt(
        folder,
        "A tracked nonempty folder is missing from the selected locations. Its server files are preserved; confirm the folder move or use Tamwick Trash before syncing. To get its files back, make a new folder with this name. To remove them, too, put that new folder into the Trash at once, or delete the folder on the server.",
      );
  }
  for (const folder of gone.keys()) if (here.has(folder)) memory.folders.delete(folder);
}

const moveBack = "Put it into the Trash here, or move it back on the server.";

/** The server lists the folder, but no longer among those that are synced. */
function passByStrayFolders(
  { memory, waiting }: RunningCycle,
  { rows, here, there }: { rows: FolderRow[]; here: LocalFolders; there: Map<string, FolderRow> },
) {
  const selected = new Set([...there.values()].map(({ id }) => id));
  const listed = new Map(rows.map(({ id, path }) => [id, path]));
  const places = placesByProof(here);
  for (const [folder, receipt] of [...memory.folders]) {
    const now = listed.get(receipt.id);
    if (now === undefined || selected.has(receipt.id) || waiting.has(folder)) continue;
    const place = places.get(proofKey(receipt));
    const error = `A tracked server folder moved outside the selected folders. Sync is paused and local folders are preserved. It is now “${now}”. ${moveBack}`;
    if (place === undefined) memory.folders.delete(folder);
    else waiting.addInDoubt(place, error, [folder]);
  }
}

/** The same for files that were moved alone. Where there is none here any more, all is settled. */
function passByStrays(cycle: RunningCycle, sides: BothSides) {
  const { memory, strays, waiting } = cycle;
  for (const [file, now] of strays) {
    if (waiting.has(file) || !memory.files.has(file)) continue;
    const error = isWithin(now, cycle.serverPath(""))
      ? "A tracked server file moved into an excluded or move-only folder. Sync is paused and local files are preserved. Confirm the intended transfer selections before syncing."
      : "A tracked server file moved outside the selected workspace. Sync is paused and local files are preserved. Restore the server workspace location or confirm a new connection before syncing.";
    if (sides.local.has(file)) waiting.addInDoubt(file, `${error} It is now “${now}”. ${moveBack}`);
    else memory.forget(file);
  }
}

/** A file and a folder with one name can't both be on both sides. */
function passBySharedNames(
  cycle: RunningCycle,
  sides: BothSides,
  here: LocalFolders,
  there: ReadonlyMap<string, unknown>,
) {
  const pass = (files: Iterable<string>, folders: Iterable<string>) => {
    const names = new Map([...folders].map((folder) => [folder.toLowerCase(), folder]));
    for (const file of files) {
      const folder = names.get(file.toLowerCase());
      if (folder !== undefined)
        cycle.waiting.addInDoubt(
          file,
          "A file and folder have the same sync path. Both entries are preserved; resolve their names before syncing.",
          [folder],
        );
    }
  };
  pass(sides.local.keys(), there.keys());
  pass(sides.remote.keys(), here.keys());
}

/**
 * A server without folders can't be told about them. They are remembered, so that a folder
 * that is moved or replaced meanwhile doesn't pass for one whose files were deleted.
 */
async function rememberLocalFolders(
  cycle: RunningCycle,
  sides: BothSides,
  here: LocalFolders,
): Promise<void> {
  const { memory, config, chosen } = cycle;
  const root = await prepareWorkspaceGeneration(cycle, { sides, here });
  const places = placesByProof(here);
  for (const file of [...missingFiles(cycle, sides)])
    for (const folder of parentPaths(file)) {
      const receipt = memory.folders.get(folder);
      if (!receipt) continue;
      const place = places.get(proofKey(receipt));
      if (!here.has(folder) || (place !== undefined && place !== folder))
        cycle.waiting.addInDoubt(
          folder,
          "This removed or moved directory needs the updated Tamwick server. Restore its original location before syncing. Or remove it in server Files, too.",
          place === undefined ? [] : [place],
        );
    }

  const receipts = [...here].map(
    ([folder, { identity, birthNs }]) =>
      [folder, { id: `local-${sha256(folder)}`, identity, birthNs }] as const,
  );
  memory.folderHead = {
    version: 2,
    identityOnly: true,
    namespace: config.remoteFolder,
    rootId: null,
    selectionKey: JSON.stringify(chosen),
    generation: { root },
  };
  replaceReceipts(memory.folders, new Map(receipts));
  memory.save();
}

/** Touches only what is different, so that little has to be saved. */
export function replaceReceipts(
  folders: Map<string, FolderReceipt>,
  receipts: ReadonlyMap<string, FolderReceipt>,
): void {
  for (const folder of [...folders.keys()]) if (!receipts.has(folder)) folders.delete(folder);
  for (const [folder, receipt] of receipts) {
    const known = folders.get(folder);
    const isSame =
      known?.id === receipt.id &&
      known.identity === receipt.identity &&
      known.birthNs === receipt.birthNs;
    if (!isSame) folders.set(folder, receipt);
  }
}
