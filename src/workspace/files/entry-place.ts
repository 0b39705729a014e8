// Where the entry of a file action is now. Other programs may have renamed the folder around it,
// put a file or a link in the place of one, or saved the entry anew.

import { lstatSync, type BigIntStats } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { passesLink } from "../../core/files/safe-path";
import { entryIdentity } from "../entry-identity";
import { exactEntry } from "../folder-names";
import { findEntry } from "./find-entry";
import type { WorkspaceOperation } from "./workspace-operation";

/** What stands at a workspace path, in whatever letter case. Nothing where only a link leads to it. */
export function statusAt(workspace: string, place: string): BigIntStats | undefined {
  const file = path.join(workspace, place);
  if (!entryAt(file) || passesLink(workspace, path.dirname(file))) return undefined;
  return lstatSync(file, { bigint: true, throwIfNoEntry: false });
}

/** Whether anything is there, under exactly this name. */
export async function isTaken(workspace: string, place: string): Promise<boolean> {
  return statusAt(workspace, place) !== undefined && exactEntry(workspace, place);
}

/**
 * Whether the entry itself is there. What lies in a private folder of the operation can't be
 * another one, also when its disk was restored and all its entries have new identities.
 */
export async function isAt(
  workspace: string,
  place: string,
  { identity, privatePayloads }: WorkspaceOperation,
): Promise<boolean> {
  const status = statusAt(workspace, place);
  if (!status) return false;
  if (privatePayloads.includes(place)) return true;
  return entryIdentity(status) === identity && exactEntry(workspace, place);
}

/** Where a move helper that was cut off holds the entry: beside its place, wherever that is now. */
export async function heldPlace(
  workspace: string,
  { capture, recovery }: WorkspaceOperation,
): Promise<string | undefined> {
  for (const held of [capture, recovery]) {
    if (!held) continue;
    if (statusAt(workspace, held)) return held;
    const container = path.posix.dirname(held);
    const isTop = path.posix.dirname(container) === ".";
    if (isTop || statusAt(workspace, container)) continue; // it is where it was, and empty
    const name = path.posix.basename(container);
    const found = await findEntry(workspace, name);
    if (found && statusAt(workspace, `${found}/payload`)) return `${found}/payload`;
  }
  return undefined;
}
