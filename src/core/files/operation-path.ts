// Paths of the file actions. Trashed files and files under way lie in private
// folders of the workspace that `safePath` refuses: only operations that name
// such a payload themselves get to it.

import path from "node:path";
import { isWorkspacePath } from "../model/workspace-path";
import { passesLink, safePath } from "./safe-path";

const privateFolder = /^\.tamwick-fileop-[0-9a-f-]{36}$/;

/** The absolute path of a workspace path, which may lie in one of the given private payloads. */
export function operationPath(
  root: string,
  relative: string,
  privatePayloads: readonly string[] = [],
): string {
  const isPrivate = isInPayload(relative, privatePayloads);
  return isPrivate ? privatePayloadPath(root, relative) : safePath(root, relative);
}

/** Whether `operationPath` would take it as a place to go to, as far as names can tell. */
export function isOperationPath(relative: unknown, privatePayloads: readonly string[]): boolean {
  if (typeof relative !== "string") return false;
  return isWorkspacePath(isInPayload(relative, privatePayloads) ? openPath(relative) : relative);
}

/** The absolute path of an entry at or below the payload of one private folder. */
function privatePayloadPath(root: string, relative: string): string {
  const open = openPath(relative);
  if (open === undefined) throw new Error("Invalid private file-operation path.");
  safePath(root, open);
  const folder = path.resolve(root);
  const full = path.join(folder, ...relative.split("/"));
  if (passesLink(folder, full))
    throw new Error("Private file operations do not follow links or junctions.");
  return full;
}

function isInPayload(relative: string, payloads: readonly string[]): boolean {
  return payloads.some((payload) => relative === payload || relative.startsWith(`${payload}/`));
}

/**
 * The path without the dot of its private folder, which then has a name like any other:
 * the rules for all names hold for it, too. Nothing where the path names no payload.
 */
function openPath(relative: string): string | undefined {
  const names = typeof relative === "string" ? relative.split("/") : [];
  const reserved = names.filter((name) => name.toLowerCase().startsWith(".tamwick-"));
  const place = names.indexOf(reserved[0]!);
  if (reserved.length !== 1 || !privateFolder.test(reserved[0]!) || names[place + 1] !== "payload")
    return undefined;
  return names.with(place, names[place]!.slice(1)).join("/");
}
