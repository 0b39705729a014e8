// The message that is read, and what can be done with it.

import { Download, MailOpen, Reply, ShieldAlert, ShieldCheck, X } from "lucide-react";
import { useMemo, useRef, useSyncExternalStore } from "react";
import type { MailMessage } from "../../../core/model/mail";
import { strangersLine, strangersText, withoutGaps } from "../../../core/model/text/strangers-text";
import { attempt } from "../../attempt";
import { failureMessage } from "../../failure-message";
import { QuietPanel } from "../../look/quiet-panel";
import type { Report } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";
import { isSpamFolder } from "./is-spam-folder";
import { MailMessageHeader } from "./mail-message-header";
import type { Mailbox } from "./mailbox";
import { MailMessageFrame } from "./message/mail-message-frame";
import { textParts } from "./text-parts";

type OpenedMessageProps = {
  mailbox: Mailbox;
  report: Report;
  onReply: (message: MailMessage) => void;
};

export function OpenedMessage({ mailbox, report, onReply }: OpenedMessageProps) {
  const { opened, folder, view } = useSyncExternalStore(mailbox.subscribe, () => mailbox.state);
  const place = useRef<HTMLElement>(null);
  if (!opened)
    return (
      <article className="opened-message">
        <QuietPanel icon={MailOpen}>Select a message.</QuietPanel>
      </article>
    );

  const { row, message, error } = opened;
  const known = message ?? row;
  const MoveIcon = folder === "spam" ? ShieldCheck : ShieldAlert;

  /** The keyboard goes back to the list, where it came from, or to the next row there. */
  async function leave(work: () => unknown) {
    const panel = place.current!.parentElement!;
    const rows = () => [...panel.querySelectorAll<HTMLElement>(".message-row")];
    const at = Math.max(
      0,
      rows().findIndex(({ ariaCurrent }) => ariaCurrent === "true"),
    );
    rows()[at]?.focus();
    await work();
    if (document.activeElement === document.body) (rows()[at] ?? rows().at(-1))?.focus();
  }

  return (
    <article className="opened-message shown" ref={place}>
      <div className="message-actions">
        <button type="button" className="quiet" onClick={() => void leave(() => mailbox.close())}>
          <X size={18} aria-hidden="true" />
          Close message
        </button>
        {(folder === "inbox" || folder === "spam") && (
          <button
            type="button"
            className="quiet"
            disabled={!message}
            onClick={() => void leave(() => mailbox.move())}
          >
            <MoveIcon size={18} aria-hidden="true" />
            {folder === "spam" ? "Move to inbox and trust sender" : "Move to spam"}
          </button>
        )}
        <button
          type="button"
          className="quiet"
          disabled={!message && !error}
          // The row holds only how the letter begins. Nobody answers words that he couldn't read.
          onClick={() => onReply(message ?? { ...row, body: "" })}
        >
          <Reply size={18} aria-hidden="true" />
          Reply
        </button>
      </div>
      <div className="message-text" tabIndex={0} role="region" aria-label="Message text">
        <MailMessageHeader message={known} />
        {error && (
          <p className="field-error" role="alert">
            {error}
          </p>
        )}
        {!message && !error && <p role="status">Opening message…</p>}
        {message && (
          <MessageBody
            message={message}
            autoImages={view.autoImages && !isSpamFolder(folder) && !isSpamFolder(message.folder)}
            report={report}
          />
        )}
        {message && <Attachments message={message} report={report} />}
      </div>
    </article>
  );
}

type MessageProps = { message: MailMessage; report: Report };

function MessageBody({ message, autoImages, report }: MessageProps & { autoImages: boolean }) {
  const { id, html_body: html } = message;
  if (!html) return <PlainText>{strangersText(message.body)}</PlainText>;
  const openLink = (url: string) =>
    zezavavRequest("externalLink", { url }).catch((failure) => report(failureMessage(failure)));
  return (
    <MailMessageFrame
      id={id}
      html={html}
      autoImages={autoImages}
      onLink={(address) => void openLink(address)}
    />
  );
}

/** In parts, of which the browser lays out those in sight: a text may have a million lines. */
function PlainText({ children }: { children: string }) {
  const parts = useMemo(() => textParts(children), [children]);
  return (
    <div className="plain-text">
      {parts.map((part, index) => (
        <pre key={index}>{part}</pre>
      ))}
    </div>
  );
}

function Attachments({ message, report }: MessageProps) {
  const attachments = attachmentsOf(message);
  if (attachments.length === 0) return null;

  async function save(attachment: string, name: string) {
    const { id } = message;
    const saved = await attempt(report, () =>
      zezavavRequest("mailAttachmentSave", { id, attachment, name }),
    );
    if (saved) report(`Attachment saved: ${saved.path}`, "news");
  }

  return (
    <div className="message-files">
      {attachments.map(({ id, name }) => (
        <button key={id} type="button" onClick={() => void save(id, name)}>
          <Download size={18} aria-hidden="true" />
          <span>
            Save <bdi>{name}</bdi>
          </span>
        </button>
      ))}
    </div>
  );
}

/** The server hands on what strangers wrote. */
function attachmentsOf({ attachments }: MailMessage): { id: string; name: string }[] {
  if (!Array.isArray(attachments)) return [];
  return (attachments as ({ id?: unknown; name?: unknown } | null)[])
    .map((file) => ({
      id: strangersText(file?.id),
      name: withoutGaps(strangersLine(file?.name)) || "Attachment",
    }))
    .filter(({ id }) => id);
}
