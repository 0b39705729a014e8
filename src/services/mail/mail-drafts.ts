// Letters as they are written. A queued one belongs to the sync, which hands it to the
// server's outbox; one that the server refuses can be edited again.

import type { MailDraftEdit, MailDraftView, OutboxEntry } from "../../core/model/mail";
import { sameValue } from "../../core/model/same-value";
import { cutText } from "../../core/model/text/cut-text";
import type { StagedAttachment } from "../../core/services/organizer";
import type { CacheEdit, MailDraft } from "../organizer/organizer-cache";
import { wordingOf } from "../organizer/wording";

const longestSubject = 1_000; // in UTF-16 units, as the next two
const longestRecipients = 1_000; // of each field, to be sent
const longestBody = 100_000;
const mostAttachments = 5;
const largestAttachments = 10 * 1024 * 1024; // bytes, all of a letter together

export type EditedDraft = Omit<MailDraftEdit, "attachments"> & {
  attachments?: readonly StagedAttachment[];
};

type Storing = {
  queue: boolean;
  /** There is no account to send it from. */
  isLocal: boolean;
  /** The letter as this computer's own organizer has it. */
  own?: MailDraft | undefined;
};

/** Stores the letter as the last one, and gives it. */
export function storeDraft(
  cache: CacheEdit,
  value: EditedDraft,
  { queue, isLocal, own }: Storing,
): MailDraft {
  const { drafts } = cache.mail;
  if (drafts.some(({ id, queued }) => id === value.id && queued))
    throw new Error("This message is queued. Wait for its Outbox status before editing.");
  const before = own ?? drafts.find(({ id }) => id === value.id);
  const { to = "", cc = "", bcc = "", subject = "", body = "" } = value;
  const draft: MailDraft = {
    id: value.id || crypto.randomUUID(),
    to,
    cc,
    bcc,
    subject: cutText(subject, longestSubject),
    body: cutText(body, longestBody),
    queued: queue,
    attachments: value.attachments ?? before?.attachments ?? [],
    ...(before?.error && !queue && { error: before.error }),
    ...(before && requestOf(before, value)),
  };
  const size = draft.attachments.reduce((sum, { data }) => sum + decodedSize(data), 0);
  if (draft.attachments.length > mostAttachments || size > largestAttachments)
    throw new Error("Choose up to five attachments, totaling 10 MiB.");
  if (queue) assertCanLeave(draft, isLocal);
  // What isn't in an account may have been sent from another computer, or changed there.
  const seen = own ?? (before ? undefined : value.shown);
  if (seen && wordingOf("drafts", seen) !== wordingOf("drafts", draft))
    draft.id = crypto.randomUUID();
  cache.mail.drafts = [...drafts.filter(({ id }) => id !== value.id), draft];
  return draft;
}

/**
 * Of a letter that was on its way when its pairing ended, nobody knows whether the server has
 * it. It would take other words under the same name for the letter that it has, and drop them.
 */
function requestOf(before: MailDraft, value: EditedDraft): Pick<MailDraft, "isHeld" | "requestId"> {
  const { isHeld, requestId } = before;
  const request = requestId ? { requestId } : {};
  if (!isHeld) return request;
  const isSame = (["to", "cc", "bcc", "subject", "body"] as const).every(
    (field) => (value[field] ?? "") === before[field],
  );
  const files = (value.attachments ?? before.attachments).map(({ id }) => id);
  const haveSameFiles = sameValue(
    files,
    before.attachments.map(({ id }) => id),
  );
  return isSame && haveSameFiles ? { isHeld, ...request } : { requestId: crypto.randomUUID() };
}

function assertCanLeave({ to, cc, bcc, body }: MailDraft, isLocal: boolean) {
  if (isLocal)
    throw new Error("Pair your server before queuing mail. Your local draft is preserved.");
  if (!to.trim() || !body.trim()) throw new Error("Enter recipients and a message.");
  if ([to, cc, bcc].some((recipients) => recipients.length > longestRecipients))
    throw new Error("Use up to 1,000 characters in each recipient field.");
}

/** In bytes, without decoding the Base64. */
function decodedSize(data: string): number {
  return (data.length / 4) * 3 - (/=*$/.exec(data.slice(-2))?.[0].length ?? 0);
}

export function draftView(letter: MailDraft): MailDraftView {
  const { attachments, isHeld, requestId, mayStay, isNews, ...draft } = letter;
  return { ...draft, attachments: attachments.map(({ id, name, size }) => ({ id, name, size })) };
}

/** A letter that came back stands in the outbox, too, where people look for it. */
export function refusedLetter({ id, subject, to, error, isNews }: MailDraft): OutboxEntry[] {
  return error ? [{ id, subject, recipients: to, state: "Not sent", error, isNews }] : [];
}

/** As the server's outbox takes it. It knows a letter that is sent twice by `requestId`. */
export function outboxRequest(draft: MailDraft) {
  const { id, requestId = id, to, cc, bcc, subject, body, attachments } = draft;
  const zezavavFiles = attachments.map(({ name, data }) => ({ name, data }));
  return { requestId, to, cc, bcc, subject, body, zezavavFiles };
}
