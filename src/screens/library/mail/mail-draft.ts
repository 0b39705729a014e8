// Letters that the user begins.

import type { MailDraftView, MailMessage } from "../../../core/model/mail";

export function newMailDraft(): MailDraftView {
  const fields = { to: "", cc: "", bcc: "", subject: "", body: "" };
  return { id: crypto.randomUUID(), ...fields, queued: false, attachments: [] };
}

export function replyTo({ from_address, subject, body }: MailMessage): MailDraftView {
  const about = textOf(subject);
  return {
    ...newMailDraft(),
    to: textOf(from_address),
    subject: /^re:/i.test(about) ? about : `Re: ${about}`,
    body: `\n\n${textOf(body)}`,
  };
}

/** What servers leave out is no text, or null. */
export function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
