// Paths of the file actions. Trashed files and files under way lie in private
// folders of the workspace that `safePath` refuses: only operations that name
// such a payload themselves get to it.

import path from "node:path";
import { passesLink, safePath } from "./safe-path";

const privateFolder = /^\.tamwick-fileop-[0-9a-f-]{36}$/;

/** The absolute path of a workspace path, which may lie in one of the given private payloads. */
export function operationPath(
  root: string,
  relative: string,
  privatePayloads: readonly string[] = [],
): string {
  const isPrivate = privatePayloads.some(
    (payload) => relative === payload || relative.startsWith(`${payload}/`),
  );
  return isPrivate ? privatePayloadPath(root, relative) : safePath(root, relative);
}

/** The absolute path of an entry at or below the payload of one private folder. */
export function privatePayloadPath(root: string, relative: string): string {
  const names = typeof relative === "string" ? relative.split("/") : [];
  const reserved = names.filter((name) => name.toLowerCase().startsWith(".tamwick-"));
  const place = names.indexOf(reserved[0]!);
  if (reserved.length !== 1 || !privateFolder.test(reserved[0]!) || names[place + 1] !== "payload")
    throw new Error("Invalid private file-operation path.");

  // Without its dot the private folder is a name like any other, so that the
  // rules for all names hold for this path too.
  safePath(root, names.with(place, names[place]!.slice(1)).join("/"));
  const folder = path.resolve(root);
  const full = path.join(folder, ...names);
  if (passesLink(folder, full))
    throw new Error("Private file operations do not follow links or junctions.");
  return full;
}
