// What is in this computer's own organizer alone. An item that is being sent stays there until the
// server has it, and has the same id in the account: by then it is the account's, also where its
// user has deleted it meanwhile.

import type { OrganizerCache } from "./organizer-cache";

type Row = { readonly id: string };

export function besideAccount(local: OrganizerCache, account: OrganizerCache): OrganizerCache {
  const changes = [...account.pending, ...account.conflicts];
  function alone<Own extends Row>(rows: readonly Own[], others: readonly Row[]): readonly Own[] {
    if (rows.length === 0) return rows;
    const known = new Set([...changes, ...others].map(({ id }) => id));
    return rows.filter(({ id }) => !known.has(id));
  }
  return {
    ...local,
    contacts: alone(local.contacts, account.contacts),
    calendar: alone(local.calendar, account.calendar),
    tasks: alone(local.tasks, account.tasks),
    mail: { ...local.mail, drafts: alone(local.mail.drafts, account.mail.drafts) },
  };
}
