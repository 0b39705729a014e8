// What was written under an earlier pairing and never reached the server. It comes along to the
// next one with that server. No receipt names its user, who may be another by now: so what was
// on its way is held back until the user says that it may go.

import type { UnsentWork } from "../../core/services/organizer";
import {
  organizerKinds,
  type CacheEdit,
  type MailDraft,
  type OrganizerCache,
  type RefusedOperation,
} from "./organizer-cache";

const notYet = "It was waiting when your last pairing ended. Send it if it is still right.";
const notSent =
  "This message was waiting when your last pairing ended. Send it again if it is still right.";

/** The cache, also with the letters that it doesn't know. */
function withLetters(cache: OrganizerCache, letters: readonly MailDraft[]): OrganizerCache {
  const known = new Set(cache.mail.drafts.map(({ id }) => id));
  const others = letters.filter(({ id }) => !known.has(id));
  if (others.length === 0) return cache;
  return { ...cache, mail: { ...cache.mail, drafts: [...others, ...cache.mail.drafts] } };
}

/**
 * The cache, also with all that is only in an earlier one. A new one begins with what was known
 * before: the first sync tells what of it is still there.
 */
export function withUnsentWork(cache: OrganizerCache, earlier: OrganizerCache): OrganizerCache {
  const letters = earlier.mail.drafts.map(({ mayStay, ...draft }) =>
    draft.queued ? { ...draft, queued: false, isHeld: true, error: notSent } : draft,
  );
  const next: CacheEdit = { ...withLetters(cache, letters) };
  const isNew = cache.updated === null && organizerKinds.every((kind) => cache[kind].length === 0);
  if (isNew) {
    for (const kind of organizerKinds) next[kind] = earlier[kind];
    if (earlier.answered) next.answered = earlier.answered;
  }
  const held = earlier.pending.map(
    (change) => ({ ...change, error: notYet, cause: "held" }) as const,
  );
  for (const change of [...earlier.conflicts, ...held]) {
    const { kind, id, action, value } = change;
    const isSame = (other: { kind: string; id: string }) => other.kind === kind && other.id === id;
    if (next.pending.some(isSame) || next.conflicts.some(isSame)) continue;
    next.conflicts = [...next.conflicts, change];
    const others = next[kind].filter((item) => item.id !== id);
    next[kind] = action === "delete" ? others : [...others, value];
  }
  return next;
}

/** All that the server doesn't have, and what of it is held back. */
export function unsentWork({
  mail,
  pending,
  conflicts,
}: OrganizerCache): Omit<UnsentWork, "server" | "beside"> {
  return {
    letters: mail.drafts.length,
    changes: pending.length + conflicts.length,
    held: {
      letters: mail.drafts.filter(({ isHeld, queued }) => isHeld && !queued).length,
      changes: conflicts.filter(isHeldBack).length,
    },
  };
}

/** The user has agreed: all of it goes as if its pairing had never ended. */
export function sendHeldWork(cache: CacheEdit): void {
  sendHeldChanges(cache, cache.conflicts.filter(isHeldBack));
  cache.mail.drafts = cache.mail.drafts.map(({ isHeld, error, ...draft }) => {
    if (isHeld) return { ...draft, queued: true };
    return error === undefined ? draft : { ...draft, error };
  });
}

/** The server may know the changes already: they stay the same ones. */
export function sendHeldChanges(cache: CacheEdit, held: readonly RefusedOperation[]): void {
  if (held.length === 0) return;
  const sent = new Set(held);
  cache.conflicts = cache.conflicts.filter((conflict) => !sent.has(conflict));
  cache.pending = [...cache.pending, ...held.map(({ error, cause, ...change }) => change)];
}

const isHeldBack = ({ cause }: RefusedOperation) => cause === "held";
