// Mail: one folder, one opened message beside it, and the letter that is being written. It is
// there from the start of the window on, also out of sight, so that there is something to read
// when the connection is gone. The letter outlives every change of the connection.

import { MailPlus, RefreshCw, Settings2 } from "lucide-react";
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from "react";
import type {
  MailDraftEdit,
  MailDraftView,
  MailFolder,
  MailPageView,
  MailView,
} from "../../../core/model/mail";
import type { Flush } from "../../editors/editor-props";
import { failureMessage } from "../../failure-message";
import { SearchField } from "../../look/search-field";
import { useToldFailure, type Report } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";
import { WorkSettingsDialog } from "../organizer/work-settings/work-settings-dialog";
import { MailComposer } from "./mail-composer";
import { newMailDraft, replyTo } from "./mail-draft";
import "./mail-panel.css";
import { Mailbox } from "./mailbox";
import { MessageList, type MailRow } from "./message-list";
import { OpenedMessage } from "./opened-message";

type MailPanelProps = {
  /** Raised with each change of the connection. */
  connectionGeneration: number;
  report: Report;
  registerFlush: (flush: Flush | null) => void;
};

const queuedMessage =
  "Message queued. It will enter the server Outbox on the allowed network. Delivery status appears in Outbox.";

export function MailPanel({ connectionGeneration, report, registerFlush }: MailPanelProps) {
  const [mailbox] = useState(() => new Mailbox(report));
  const { view, folder, search, opened, isChecking, failure } = useSyncExternalStore(
    mailbox.subscribe,
    () => mailbox.state,
  );
  const [letter, setLetter] = useState<MailDraftView | null>(null);
  const [areSettingsOpen, setSettingsOpen] = useState(false);
  const rows = useMemo(() => rowsIn(folder, view), [folder, view]);
  const areSent = folder === "sent";

  useEffect(() => mailbox.start(), [mailbox, connectionGeneration]);
  useToldFailure(failure, report);

  // A button that waits for a check can't have the keyboard. Afterwards it gets it back.
  const lastFocused = useRef<HTMLElement>(null);
  useEffect(() => {
    const button = lastFocused.current;
    if (!isChecking || !button?.matches(":disabled")) return undefined;
    return () => {
      if (document.activeElement === document.body) button.focus();
    };
  }, [isChecking]);

  function openRow(row: MailRow) {
    if (folder === "drafts") setLetter(row as MailDraftView);
    else if (folder === "outbox")
      report([row.state, row.error].filter(Boolean).join(": "), row.error ? undefined : "news");
    else void mailbox.open(row);
  }

  async function saveLetter(value: MailDraftEdit, queue: boolean) {
    try {
      const saved = await zezavavRequest("mailDraft", { value, queue });
      mailbox.showSaved(saved);
      if (queue) setLetter(null);
      report(queue ? queuedMessage : "Draft saved on this computer.", "news");
      void mailbox.reload();
      if (queue) mailbox.followLetters();
      return saved;
    } catch (failure) {
      report(failureMessage(failure));
      throw failure;
    }
  }

  return (
    <section
      className="mail-panel"
      aria-label="Mail"
      onFocus={({ target }) => (lastFocused.current = target)}
    >
      <header>
        <button
          type="button"
          className="primary"
          disabled={!view.account}
          onClick={() => setLetter(newMailDraft())}
        >
          <MailPlus size={18} aria-hidden="true" />
          New message
        </button>
        <FolderChoice {...{ folder, folders: view.folders }} onChoose={mailbox.chooseFolder} />
        <SearchField label="Search cached mail" value={search} onChange={mailbox.search} />
        <button
          type="button"
          disabled={isChecking || view.local}
          onClick={() => void mailbox.check()}
        >
          <RefreshCw size={18} aria-hidden="true" />
          {isChecking ? "Checking…" : "Check mail"}
        </button>
        <button type="button" onClick={() => setSettingsOpen(true)}>
          <Settings2 size={18} aria-hidden="true" />
          Mail settings
        </button>
      </header>
      <p className="mail-hint">{failure || hintOf(view)}</p>
      <div className="mail-columns">
        <MessageList
          // Each folder begins at its top.
          key={folder}
          rows={rows}
          areSent={areSent}
          search={search}
          openedId={opened?.id}
          onOpen={openRow}
        >
          {folder !== "drafts" && folder !== "outbox" && (
            <MailPagination
              {...view.page}
              isDisabled={isChecking || view.local}
              onMore={() => void mailbox.check({ more: true })}
            />
          )}
        </MessageList>
        <OpenedMessage
          key={opened?.id}
          mailbox={mailbox}
          report={report}
          onReply={(message) => setLetter(replyTo(message, { isOwn: areSent }))}
        />
      </div>
      {letter && (
        <MailComposer
          key={letter.id}
          initial={letter}
          account={view.account}
          onSave={saveLetter}
          onClose={() => setLetter(null)}
          registerFlush={registerFlush}
        />
      )}
      {areSettingsOpen && (
        <WorkSettingsDialog
          mail
          autoImages={view.autoImages}
          changeImages={mailbox.showImages}
          onClose={() => setSettingsOpen(false)}
        />
      )}
    </section>
  );
}

function rowsIn(folder: string, { drafts, outbox, items }: MailView): readonly MailRow[] {
  if (folder === "drafts") return drafts;
  return folder === "outbox" ? outbox : items;
}

function hintOf({ local }: MailView): string {
  if (local) return "Local drafts. Pair your server to read and send mail.";
  return "Messages remain available while mail checks run in the background. Automatic sync follows your network preference.";
}

type FolderChoiceProps = {
  folder: string;
  folders: readonly MailFolder[];
  onChoose: (folder: string) => void;
};

function FolderChoice({ folder, folders, onChoose }: FolderChoiceProps) {
  return (
    <select
      aria-label="Mail folder"
      value={folder}
      onChange={({ target }) => onChoose(target.value)}
    >
      {folders.map(({ folder, label, cached }) => (
        <option key={folder} value={folder}>
          {cached ? `${label} (cached)` : label}
        </option>
      ))}
    </select>
  );
}

type MailPaginationProps = MailPageView & {
  isDisabled: boolean;
  onMore: () => void;
};

function MailPagination(props: MailPaginationProps) {
  const { loaded, total, hasMore, cacheLimitReached, isDisabled, onMore } = props;
  return (
    <footer aria-label="Mail pagination" role="group">
      <span>
        {loaded} of {total} message summaries cached.
      </span>
      {hasMore && (
        <button type="button" disabled={isDisabled} onClick={onMore}>
          Load older messages
        </button>
      )}
      {cacheLimitReached && (
        <span>
          10,000 message summaries are cached in this folder. Older messages remain on the server.
        </span>
      )}
    </footer>
  );
}
