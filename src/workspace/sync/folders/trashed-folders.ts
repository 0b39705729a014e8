// Folders that another program has renamed or moved, and that people have put into the Trash before
// sync saw that. Their file action named places that sync doesn't know. But in the Trash, too, a
// folder is known by its proof: what lies in it there was trashed, and all else stays on the server.

import { lstatSync, readdirSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../../core/files/entry-at";
import { payloadOf } from "../../files/workspace-operation";
import { takeTurns } from "../../turns";
import { isAboutOneEntry } from "../one-entry";
import type { RunningCycle } from "../running-cycle";
import type { BothSides } from "../workspace-sync";
import { directoryStamp } from "./directory-generation";
import { parentOf, parentPaths, placesByProof, proofKey } from "./folder-context";
import type { LocalFolders } from "./local-folders";
import { missingFiles } from "./prepare-folders";

export async function noteTrashedFolders(
  cycle: RunningCycle,
  sides: BothSides,
  here: LocalFolders,
): Promise<void> {
  const { memory } = cycle;
  const places = placesByProof(here);
  const gone = new Map(
    [...memory.folders]
      .map(([folder, receipt]) => [folder, proofKey(receipt)] as const)
      .filter(([, proof]) => !places.has(proof)),
  );
  if (gone.size === 0) return;
  const missing = [...missingFiles(cycle, sides)].filter((file) => gone.has(parentOf(file)));
  if (missing.length === 0) return;
  const trash = await foldersInTrash(cycle);
  const left: string[] = [];
  for (const file of missing) {
    const folder = parentPaths(file).findLast((parent) => trash.has(gone.get(parent) ?? ""));
    if (folder === undefined) continue;
    const place = path.join(trash.get(gone.get(folder)!)!, file.slice(folder.length));
    if (entryAt(place)?.isFile()) memory.noteAway(file, { to: null });
    else left.push(file);
  }
  for (const file of left) {
    memory.forget(file);
    for (const folder of parentPaths(file)) if (gone.has(folder)) memory.folders.delete(folder);
  }
  const [first, ...others] = left;
  if (first !== undefined) {
    const [what, they] =
      others.length === 0
        ? [`“${first}” was`, "it stays"]
        : [`“${first}” and ${others.length} more were`, "they stay"];
    memory.tell(
      `${what} no longer in the folder when that went into the Trash of this computer, so ${they} on the server.`,
    );
  }
  memory.save();
}

/** Where they lie, by their proofs. */
async function foldersInTrash({ root, options, assertOpen }: RunningCycle) {
  const found = new Map<string, string>();
  const turn = takeTurns(assertOpen);
  const visit = async (folder: string) => {
    await turn();
    found.set(proofKey(directoryStamp(lstatSync(folder, { bigint: true }))), folder);
    for (const entry of readdirSync(folder, { withFileTypes: true }))
      if (entry.isDirectory()) await visit(path.join(folder, entry.name));
  };
  const { items = [] } = (await options.trash?.()) ?? {};
  for (const { id, directory, isGone } of items)
    try {
      if (directory && !isGone) await visit(path.join(root, payloadOf(id)));
    } catch (error) {
      // What can't be read there isn't known to be trashed.
      if (!isAboutOneEntry(error)) throw error;
    }
  return found;
}
