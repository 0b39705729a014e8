// How the workspace tells one entry from another that has taken its name. All of it
// comes from one look that follows no link and keeps the full 64 bits:
// `lstatSync(path, { bigint: true })`.

import type { BigIntStats } from "node:fs";
import { sha256 } from "../core/files/sha256";

/** Stays while the entry is renamed, moved or written to. */
export function entryIdentity({ dev, ino }: Pick<BigIntStats, "dev" | "ino">): string {
  return `${dev}:${ino}`;
}

/** Changes with the entry's content, rights and name. */
export function entryStamp(status: BigIntStats): string {
  const { dev, ino, mode, size, mtimeNs, ctimeNs } = status;
  return `${dev}:${ino}:${mode}:${size}:${mtimeNs}:${ctimeNs}`;
}

/** The stamp as it travels with a listing: proves that an entry is as it was listed. */
export function workspaceSelection(status: BigIntStats): string {
  return sha256(entryStamp(status));
}
