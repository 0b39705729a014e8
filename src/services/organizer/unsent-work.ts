// What was written under an earlier pairing with the server and never got there. Nothing tells whose
// it is: it stays sealed in the file of its account until somebody says that it is his own.

import { statSync } from "node:fs";
import type { Account } from "./account";
import { AccountFile, type Vault } from "./account-file";
import { accountKeys, accountPath } from "./account-store";
import type { KeptForms } from "./kept-forms";
import { organizerKinds, type MailDraft } from "./organizer-cache";
import { withOwnChanges } from "./settle-changes";

/** An earlier account in which something waits. */
type EarlierAccount = {
  key: string;
  /** In milliseconds since 1970. */
  lastUsed: number;
};

/** One that can't be read says nothing. */
export async function accountsWithUnsentWork(
  { cache, context, server }: Account,
  { folder, vault, forms }: { folder: string; vault: Vault; forms: KeptForms },
): Promise<EarlierAccount[]> {
  const found: EarlierAccount[] = [];
  const taken = new Set(cache.takenOver);
  for (const key of accountKeys(folder)) {
    if (key === context.key) continue;
    const file = new AccountFile(accountPath(folder, key), vault);
    await file.read().catch(() => {});
    const { mail, pending, conflicts, takenOver = [], server: itsServer } = file.cache;
    if (server === undefined || itsServer !== server) continue;
    for (const earlier of takenOver) taken.add(earlier);
    const hasForm = [key, ...takenOver].some((each) => forms.has(each));
    if (mail.drafts.some(isWritten) || pending.length + conflicts.length > 0 || hasForm)
      found.push({ key, lastUsed: statSync(file.path).mtimeMs });
  }
  return found.filter(({ key }) => !taken.has(key));
}

/** Whoever opens a new letter and closes it at once leaves an empty draft. */
function isWritten({ to, cc, bcc, subject, body, attachments }: MailDraft): boolean {
  return [to, cc, bcc, subject, body, ...attachments].some(Boolean);
}

/** From now on it is the other account's, and waits as if its pairing had never ended. */
export async function takeOverUnsentWork(from: Account, to: Account): Promise<void> {
  const { mail, pending, conflicts, takenOver = [] } = from.cache;
  await to.mutate((cache) => {
    cache.pending = [...cache.pending, ...pending];
    cache.conflicts = [...cache.conflicts, ...conflicts];
    for (const kind of organizerKinds) cache[kind] = withOwnChanges(cache, kind, cache[kind]);
    cache.mail.drafts = [...cache.mail.drafts, ...mail.drafts];
    cache.takenOver = [...(cache.takenOver ?? []), from.context.key, ...takenOver];
  });
}
