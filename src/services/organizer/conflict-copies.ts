// This computer's own organizer is a file of the workspace, and computers that share only their
// files share it, too. Where two have changed it, sync keeps one of the files as a conflict copy.
// Its rows come back from there, and of a row that both have changed, both versions stay.

import { readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { sha256 } from "../../core/files/sha256";
import { isOrganizerCopy, organizerFile } from "../../core/model/organizer";
import { AccountFile } from "./account-file";
import { organizerKinds, type CacheEdit, type OrganizerCache } from "./organizer-cache";

/** A copy that can't be read, or for which there is no room, stays where it is. */
export async function takeInConflictCopies(organizer: AccountFile): Promise<void> {
  const folder = path.dirname(organizer.path);
  if (!entryAt(folder)?.isDirectory()) return;
  const isCopy = (name: string) => isOrganizerCopy(`${path.posix.dirname(organizerFile)}/${name}`);
  for (const name of readdirSync(folder).filter(isCopy)) {
    const copy = new AccountFile(path.join(folder, name));
    try {
      await copy.read();
      await organizer.change((cache) => addRows(cache, copy.cache));
      rmSync(copy.path, { force: true });
    } catch {
      continue;
    }
  }
}

function addRows(cache: CacheEdit, other: OrganizerCache): void {
  for (const kind of organizerKinds) cache[kind] = withRows(cache[kind], other[kind]);
  cache.mail.drafts = withRows(cache.mail.drafts, other.mail.drafts);
}

/** What stands there already in the same words stays as it is, however often it comes. */
function withRows<Row extends { id: string }>(own: readonly Row[], others: readonly Row[]) {
  const ids = new Set(own.map(({ id }) => id));
  const words = new Set(own.map(wordsOf));
  const added = others
    .filter((row) => !words.has(wordsOf(row)))
    .map((row) => (ids.has(row.id) ? { ...row, id: sha256(wordsOf(row)) } : row))
    .filter(({ id }) => !ids.has(id));
  return added.length > 0 ? [...own, ...added] : own;
}

function wordsOf({ id, ...words }: { id: string }): string {
  return JSON.stringify(words);
}
