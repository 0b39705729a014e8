// What was written under an earlier pairing with the server and never got there. Nothing tells whose
// it is: it stays sealed in the file of its account until somebody says that it is his own.

import { readdirSync } from "node:fs";
import path from "node:path";
import { sha256 } from "../../core/files/sha256";
import type { Account } from "./account";
import { AccountFile } from "./account-file";
import type { MailDraft, OrganizerOperation } from "./organizer-cache";
import type { Vault } from "./patient-vault";

/** The files of earlier accounts in which something waits. One that can't be read says nothing. */
export async function filesWithUnsentWork(
  folder: string,
  vault: Vault,
  { context, server }: Account,
): Promise<AccountFile[]> {
  if (server === undefined) return [];
  const found: AccountFile[] = [];
  for (const name of readdirSync(folder)) {
    const [, key] = /^organizer-([0-9a-f]{64})\.bin$/.exec(name) ?? [];
    if (!key || key === context.key) continue;
    const file = new AccountFile(path.join(folder, name), vault);
    await file.read().catch(() => {});
    const { mail, pending, conflicts } = file.cache;
    const waits = mail.drafts.length + pending.length + conflicts.length > 0;
    if (waits && file.cache.server === server) found.push(file);
  }
  return found;
}

/** From now on it is the account's, and waits as if its pairing had never ended. */
export async function takeOverUnsentWork(files: AccountFile[], account: Account): Promise<void> {
  for (const file of files) {
    const { mail, pending, conflicts } = file.cache;
    await account.mutate((cache) => {
      cache.pending = joined(cache.pending, pending, operationOf);
      cache.conflicts = joined(cache.conflicts, conflicts, operationOf);
      cache.mail.drafts = joined(cache.mail.drafts, mail.drafts.map(begunAnew), ({ id }) => id);
    });
    await file.change((cache) => {
      cache.pending = cache.conflicts = cache.mail.drafts = [];
    });
  }
}

/**
 * The server drops a letter whose name it knows, and may have taken this one in other words since. So
 * its new name tells what it says.
 */
function begunAnew({ id, ...letter }: MailDraft): MailDraft {
  return { ...letter, id: letter.queued ? id : sha256(JSON.stringify(letter)) };
}

const operationOf = ({ operationId }: OrganizerOperation) => operationId;

/** Each once, also where the application ended between the two steps. */
function joined<Row>(own: readonly Row[], others: readonly Row[], nameOf: (row: Row) => string) {
  const known = new Set(own.map(nameOf));
  return [...own, ...others.filter((row) => !known.has(nameOf(row)))];
}
