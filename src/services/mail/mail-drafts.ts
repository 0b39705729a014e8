// Letters as they are written. A queued one belongs to the sync, which hands it to the
// server's outbox; one that the server refuses can be edited again.

import type { MailDraftEdit, MailDraftView } from "../../core/model/mail";
import { cutText } from "../../core/model/text/cut-text";
import type { StagedAttachment } from "../../core/services/organizer";
import type { CacheEdit, MailDraft } from "../organizer/organizer-cache";

const longestSubject = 1_000; // in UTF-16 units, as the next two
const longestRecipients = 1_000; // of each field, to be sent
const longestBody = 100_000;
const mostAttachments = 5;
const largestAttachments = 10 * 1024 * 1024; // bytes, all of a letter together

export type EditedDraft = Omit<MailDraftEdit, "attachments"> & {
  attachments?: readonly StagedAttachment[];
};

/** Stores the letter as the last one, and gives it. */
export function storeDraft(
  cache: CacheEdit,
  value: EditedDraft,
  { queue, isLocal }: { queue: boolean; isLocal: boolean },
): MailDraft {
  const { drafts } = cache.mail;
  const before = drafts.find(({ id }) => id === value.id);
  if (before?.queued)
    throw new Error("This message is queued. Wait for its Outbox status before editing.");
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
  };
  const size = draft.attachments.reduce((sum, { data }) => sum + decodedSize(data), 0);
  if (draft.attachments.length > mostAttachments || size > largestAttachments)
    throw new Error("Choose up to five attachments, totaling 10 MiB.");
  if (queue) assertCanLeave(draft, isLocal);
  cache.mail.drafts = [...drafts.filter((other) => other !== before), draft];
  return draft;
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

export function draftView({ attachments, ...draft }: MailDraft): MailDraftView {
  return { ...draft, attachments: attachments.map(({ id, name, size }) => ({ id, name, size })) };
}

/** As the server's outbox takes it. It knows a letter that is sent twice by `requestId`. */
export function outboxRequest({ id, to, cc, bcc, subject, body, attachments }: MailDraft) {
  const zezavavFiles = attachments.map(({ name, data }) => ({ name, data }));
  return { requestId: id, to, cc, bcc, subject, body, zezavavFiles };
}
