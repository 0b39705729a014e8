// The account and this computer's own organizer as people see them: beside each other, and each
// thing once. An item that is being sent stays in its organizer until the server has it, and has the
// same id in the account: by then it is the account's, also where its user has deleted it meanwhile.

import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { organizerKinds, rowsOf, type OrganizerCache, type RowKind } from "./organizer-cache";
import { wordingOf, type Row } from "./wording";

/** What only this computer's own organizer has. */
export function besideAccount(local: OrganizerCache, account: OrganizerCache): OrganizerCache {
  const changes = [...account.pending, ...account.conflicts];
  function alone<Own extends Row>(kind: RowKind, rows: readonly Own[]): readonly Own[] {
    if (rows.length === 0) return rows;
    const known = new Set([...changes, ...rowsOf(account, kind)].map(({ id }) => id));
    return rows.filter(({ id }) => !known.has(id));
  }
  return {
    ...local,
    contacts: alone("contacts", local.contacts),
    calendar: alone("calendar", local.calendar),
    tasks: alone("tasks", local.tasks),
    mail: { ...local.mail, drafts: alone("drafts", local.mail.drafts) },
  };
}

/** What the account has, without what is outdated. */
export function currentItems(account: OrganizerCache, local: OrganizerCache): OrganizerCache {
  const outdated = new Set(outdatedItems(account, local).map(({ item }) => item));
  if (outdated.size === 0) return account;
  const isCurrent = (item: OrganizerItem) => !outdated.has(item);
  const [contacts, calendar, tasks] = organizerKinds.map((kind) => account[kind].filter(isCurrent));
  return { ...account, contacts: contacts!, calendar: calendar!, tasks: tasks! };
}

/**
 * Items that somebody has deleted or edited as rows of an organizer in the folder, while another
 * computer sent them. The account has them until it follows. Other words than those of the row are
 * somebody else's, and stay.
 */
export function outdatedItems(
  account: OrganizerCache,
  local: OrganizerCache,
): { kind: OrganizerKind; item: OrganizerItem }[] {
  const replaced = (local.removed ?? []).filter(({ next }) => next !== undefined);
  if (replaced.length === 0) return [];
  const words = new Map(replaced.map((row) => [row.id, row.words]));
  for (const { id } of account.conflicts) words.delete(id); // its user decides
  return organizerKinds.flatMap((kind) =>
    account[kind]
      .filter((item) => words.has(item.id) && words.get(item.id) === wordingOf(kind, item))
      .map((item) => ({ kind, item })),
  );
}
