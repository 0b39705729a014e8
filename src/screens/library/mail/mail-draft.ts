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

/** An answer to a letter of the user's own goes to those to whom it went. */
export function replyTo(message: MailMessage, { isOwn = false } = {}): MailDraftView {
  const { from_address, to_address, subject, body } = message;
  const about = strangersText(subject);
  return {
    ...newMailDraft(),
    to: strangersText(isOwn ? to_address : from_address),
    subject: cutText(/^re:/i.test(about) ? about : `Re: ${about}`, longestSubject),
    // A field of a million lines would hold up the window, and no draft keeps as many.
    body: cutText(`\n\n${strangersText(body)}`, longestBody),
  };
}
