// What was written under an earlier pairing with the server and never got there. Nothing tells whose
// it is: it stays sealed in the file of its account until somebody says that it is his own.

import { readdirSync } from "node:fs";
import path from "node:path";
import type { Account } from "./account";
import { AccountFile } from "./account-file";
import { organizerKinds } from "./organizer-cache";
import type { Vault } from "./patient-vault";
import { withOwnChanges } from "./settle-changes";

const nameOf = (file: AccountFile) => path.basename(file.path);

/** The files of earlier accounts in which something waits. One that can't be read says nothing. */
export async function filesWithUnsentWork(
  folder: string,
  vault: Vault,
  { cache, context, server }: Account,
): Promise<AccountFile[]> {
  const earlier: AccountFile[] = [];
  for (const name of readdirSync(folder)) {
    if (!/^organizer-[0-9a-f]{64}\.bin$/.test(name) || name.includes(context.key)) continue;
    const file = new AccountFile(path.join(folder, name), vault);
    await file.read().catch(() => {});
    if (server !== undefined && file.cache.server === server) earlier.push(file);
  }
  const caches = [cache, ...earlier.map((file) => file.cache)];
  const taken = new Set(caches.flatMap(({ takenOver = [] }) => takenOver));
  return earlier.filter((file) => {
    const { mail, pending, conflicts } = file.cache;
    return !taken.has(nameOf(file)) && mail.drafts.length + pending.length + conflicts.length > 0;
  });
}

/** From now on it is the account's, and waits as if its pairing had never ended. */
export async function takeOverUnsentWork(file: AccountFile, account: Account): Promise<void> {
  const { mail, pending, conflicts } = file.cache;
  await account.mutate((cache) => {
    cache.pending = [...cache.pending, ...pending];
    cache.conflicts = [...cache.conflicts, ...conflicts];
    for (const kind of organizerKinds) cache[kind] = withOwnChanges(cache, kind, cache[kind]);
    cache.mail.drafts = [...cache.mail.drafts, ...mail.drafts];
    cache.takenOver = [...(cache.takenOver ?? []), nameOf(file)];
  });
}
