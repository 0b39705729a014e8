// Letters that the user begins.

import type { MailDraftView, MailMessage } from "../../../core/model/mail";
import { strangersText } from "../../../core/model/strangers-text";

export function newMailDraft(): MailDraftView {
  const fields = { to: "", cc: "", bcc: "", subject: "", body: "" };
  return { id: crypto.randomUUID(), ...fields, queued: false, attachments: [] };
}

export function replyTo({ from_address, subject, body }: MailMessage): MailDraftView {
  const about = strangersText(subject);
  return {
    ...newMailDraft(),
    to: strangersText(from_address),
    subject: /^re:/i.test(about) ? about : `Re: ${about}`,
    body: `\n\n${strangersText(body)}`,
  };
}
