// What is written in this computer's own organizer comes along to its account, once, and again
// when somebody has changed it there since. It comes as a copy: other computers that share only
// their files go on with that organizer, and nobody takes anything out of their hands.

import { sha256 } from "../../core/files/sha256";
import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { queueChanges } from "./change-queue";
import {
  organizerKinds,
  type CacheEdit,
  type MailDraft,
  type OrganizerCache,
  type OrganizerOperation,
  type RefusedOperation,
} from "./organizer-cache";
import { sendHeldChanges } from "./unsent-work";
import { wordingOf, type Kind, type Row } from "./wording";

/**
 * The wording in which each item and letter came last, by server, kind and id. The account knows
 * it of itself. This computer's own organizer knows it of its servers: the next computer that pairs
 * with one of them brings nothing back that was changed, deleted or sent there since.
 */
export type CameAlong = ReadonlyMap<string, string>;

type Side = { cameAlong?: CameAlong };

/** `server` is the address of the account's. */
export function takeLocalItems(cache: CacheEdit, local: OrganizerCache, server: string): void {
  for (const kind of organizerKinds) {
    const news = local[kind].filter((item) => !hasCome(cache, server, kind, item));
    const unknown = news.filter((item) => !hasCome(local, server, kind, item));
    const items = placed(unknown, cache[kind], { cache, server, kind });
    cache[kind] = withRows(cache[kind], items);
    const changes = items.map((value) => {
      return { kind, id: value.id, action: "save", value, base: value.updated_at } as const;
    });
    if (changes.length > 0) {
      const ids = new Set(items.map(({ id }) => id));
      const isMeant = (other: RefusedOperation) => other.kind === kind && ids.has(other.id);
      sendHeldChanges(cache, cache.conflicts.filter(isMeant)); // somebody has gone on with them
      queueChanges(cache, changes);
    }
    note(cache, server, kind, news);
  }
}

export function takeLocalLetters(cache: CacheEdit, local: OrganizerCache, server: string): void {
  const { mail } = cache;
  const isSent = (letter: MailDraft) => hasCome(local, server, "drafts", letter);
  const news = local.mail.drafts.filter((letter) => !hasCome(cache, server, "drafts", letter));
  const unsent = news.filter((letter) => !isSent(letter));
  const letters = placed(unsent, mail.drafts, { cache, server, kind: "drafts" });
  // Another computer may send it, too, and in other words.
  const own = letters.map((letter) => ({ ...letter, requestId: crypto.randomUUID() }));
  mail.drafts = withRows(mail.drafts, own);
  note(cache, server, "drafts", news);

  // Nobody shall send it a second time from here.
  const sent = new Set(local.mail.drafts.filter(isSent).map(({ id }) => id));
  const isDone = (letter: MailDraft) =>
    sent.has(letter.id) &&
    !letter.queued &&
    !letter.error &&
    hasCome(cache, server, "drafts", letter);
  if (mail.drafts.some(isDone)) mail.drafts = mail.drafts.filter((letter) => !isDone(letter));
}

/** The server has taken a letter as it came along. Other computers may still have it, too. */
export function noteSent(cache: CacheEdit, letter: MailDraft, server: string): void {
  if (hasCome(cache, server, "drafts", letter)) note(cache, server, "sent", [letter]);
}

/** Notes what the server has by now: all that came along to its account and doesn't wait there. */
export function noteAtServer(local: CacheEdit, account: OrganizerCache, server: string): void {
  for (const kind of organizerKinds) {
    const changes = [...account.pending, ...account.conflicts];
    const own = changes.filter((other) => other.kind === kind);
    // What goes on beside an edited item waits under another id.
    const waiting = new Set(own.flatMap(({ id, value }) => [id, wordingOf(kind, value)]));
    const isNews = (item: OrganizerItem) =>
      !waiting.has(item.id) &&
      !waiting.has(wordingOf(kind, item)) &&
      hasCome(account, server, kind, item) &&
      !hasCome(local, server, kind, item);
    note(local, server, kind, local[kind].filter(isNews));
  }
  const isSent = (letter: MailDraft) =>
    hasCome(account, server, "sent", letter) && !hasCome(local, server, "drafts", letter);
  note(local, server, "drafts", local.mail.drafts.filter(isSent));
}

/** The same on each computer that merges the two. */
export function mergedNotes(one: CameAlong | undefined, other: CameAlong | undefined) {
  const isNews = ([name, wording]: [string, string]) => wording > (one?.get(name) ?? "");
  const news = [...(other ?? [])].filter(isNews);
  return news.length > 0 ? new Map([...(one ?? []), ...news]) : one;
}

/** Changes that bring something beside an edited item. */
export function mayBeCopy({ id, baseUpdatedAt }: OrganizerOperation): boolean {
  return baseUpdatedAt === null && /^[0-9a-f]{64}$/.test(id);
}

/** Leaves out copies of what another computer has brought to the server meanwhile. */
export function dropCopies(
  cache: CacheEdit,
  kind: OrganizerKind,
  there: readonly OrganizerItem[],
): void {
  const copies = new Map(there.map((item) => [idBeside(kind, item.id), wordingOf(kind, item)]));
  const dropped = cache.pending.filter(
    (change) =>
      change.kind === kind &&
      mayBeCopy(change) &&
      copies.get(change.id) === wordingOf(kind, change.value),
  );
  if (dropped.length === 0) return;
  const ids = new Set(dropped.map(({ id }) => id));
  cache.pending = cache.pending.filter((change) => !dropped.includes(change));
  cache[kind] = cache[kind].filter(({ id }) => !ids.has(id));
}

const idBeside = (kind: Kind, id: string) => sha256(`${kind} ${id}`);

/** The rows as they are to stand among the account's `own`. What it has already is left out. */
function placed<Item extends Row>(
  rows: readonly Item[],
  own: readonly Item[],
  { cache, server, kind }: { cache: CacheEdit; server: string; kind: Kind },
): Item[] {
  if (rows.length === 0) return [];
  const known = new Map(own.map((row) => [row.id, row]));
  const wordings = new Set(own.map((row) => wordingOf(kind, row)));
  const undecided = new Set(
    cache.conflicts
      .filter((conflict) => conflict.kind === kind && !conflict.isHeld)
      .map(({ id }) => id),
  );
  return rows
    .filter((row) => !wordings.has(wordingOf(kind, row)))
    .map((row) => {
      const came = cache.cameAlong?.get(nameOf(server, kind, row));
      // What was changed on both sides stays, and the other version goes on beside it.
      for (let { id } = row; ; id = idBeside(kind, id)) {
        const before = known.get(id);
        const isUntouched = !before || wordingOf(kind, before) === came;
        if (isUntouched && !before?.queued && !before?.isHeld && !undecided.has(id))
          return { ...before, ...row, id };
      }
    });
}

function withRows<Item extends Row>(own: readonly Item[], rows: readonly Item[]) {
  if (rows.length === 0) return own;
  return [...new Map([...own, ...rows].map((row) => [row.id, row])).values()];
}

const nameOf = (server: string, kind: Kind, { id }: Row) => `${server} ${kind} ${id}`;

const hasCome = ({ cameAlong }: Side, server: string, kind: Kind, row: Row) =>
  cameAlong?.get(nameOf(server, kind, row)) === wordingOf(kind, row);

function note(side: Side, server: string, kind: Kind, rows: readonly Row[]) {
  if (rows.length === 0) return;
  const news = rows.map((row) => [nameOf(server, kind, row), wordingOf(kind, row)] as const);
  side.cameAlong = new Map([...(side.cameAlong ?? []), ...news]);
}
