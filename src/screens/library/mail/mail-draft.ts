// Letters that the user begins.

import type { MailDraftView, MailMessage } from "../../../core/model/mail";
import { cutText } from "../../../core/model/text/cut-text";
import { strangersText } from "../../../core/model/text/strangers-text";

export const longestSubject = 1_000; // in UTF-16 units, as the next
export const longestBody = 100_000;

export function newMailDraft(): MailDraftView {
  const fields = { to: "", cc: "", bcc: "", subject: "", body: "" };
  return { id: crypto.randomUUID(), ...fields, queued: false, attachments: [] };
}

export function replyTo({ from_address, subject, body }: MailMessage): MailDraftView {
  const about = strangersText(subject);
  return {
    ...newMailDraft(),
    to: strangersText(from_address),
    subject: cutText(/^re:/i.test(about) ? about : `Re: ${about}`, longestSubject),
    // A field of a million lines would hold up the window, and no draft keeps as many.
    body: cutText(`\n\n${strangersText(body)}`, longestBody),
  };
}
