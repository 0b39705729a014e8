// The dialog in which a letter is written. It closes only when its words are safe, or when the
// user gives them up.

import { Paperclip } from "lucide-react";
import { useEffect, useState, useSyncExternalStore } from "react";
import type { MailDraftView } from "../../../core/model/mail";
import type { Flush } from "../../editors/editor-props";
import { DialogForm } from "../../editors/dialogs/dialog-form";
import { useDialogWork } from "../../editors/dialogs/dialog-work";
import { TextField } from "../../editors/dialogs/form-fields";
import { EarlierAccount } from "../organizer/earlier-account";
import { longestBody, longestSubject } from "./mail-draft";
import { LetterInWork, type SaveLetter } from "./letter-in-work";

type MailComposerProps = {
  initial: MailDraftView;
  /** The key of the current one; empty until it is known. The letter outlives it. */
  account: string;
  onSave: SaveLetter;
  onClose: () => void;
  registerFlush: (flush: Flush | null) => void;
};

export function MailComposer(props: MailComposerProps) {
  const { initial, account, onSave, onClose, registerFlush } = props;
  const [letter] = useState(() => new LetterInWork(initial, account));
  const { draft, problem } = useSyncExternalStore(letter.subscribe, () => letter.state);
  const [isConfirming, setConfirming] = useState(false);
  const work = useDialogWork();
  const { queued, to, body, attachments } = draft;
  const canSend = !queued && to.trim() !== "" && body.trim() !== "";

  useEffect(() => {
    registerFlush(letter.keep);
    return () => {
      registerFlush(null);
      letter.end();
    };
  }, [letter, registerFlush]);

  async function saveAndClose(queue = false) {
    if (queued || (await work.run(() => letter.save(onSave, { queue })))) onClose();
  }

  const field = (name: "to" | "cc" | "bcc" | "subject" | "body") => ({
    value: draft[name],
    disabled: queued,
    onChange(value: string) {
      work.forgetRefusal();
      letter.change({ [name]: value });
    },
  });

  return (
    <DialogForm
      title={queued ? "Queued message" : "Compose message"}
      work={work}
      problem={problem}
      wide
      staysWhileBusy
      onSubmit={() => canSend && setConfirming(true)}
      onClose={() => void saveAndClose()}
      isUnsaved={false}
      actions={
        <>
          {problem && (
            <button type="button" disabled={work.isBusy} onClick={onClose}>
              Close without saving
            </button>
          )}
          <button type="button" disabled={work.isBusy} onClick={() => void saveAndClose()}>
            Save and close
          </button>
          <button
            type="button"
            disabled={queued || work.isBusy}
            onClick={() => void work.run(() => letter.save(onSave))}
          >
            Save draft
          </button>
          <button type="submit" className="primary" disabled={!canSend || work.isBusy}>
            Send…
          </button>
        </>
      }
    >
      <EarlierAccount begun={letter.account} current={account} />
      {draft.error && <p className="field-error">{draft.error}</p>}
      <TextField caption="To" isCode {...field("to")} />
      <div className="field-grid">
        <TextField caption="Cc" isCode {...field("cc")} />
        <TextField caption="Bcc" isCode {...field("bcc")} />
      </div>
      <TextField caption="Subject" maxLength={longestSubject} {...field("subject")} />
      <TextField
        caption="Message"
        lines={10}
        maxLength={longestBody}
        autoFocus={initial.to !== ""} // An answer begins above the words that it is about.
        {...field("body")}
      />
      <div className="letter-files">
        <button
          type="button"
          disabled={queued}
          onClick={() => void work.run(() => letter.attach())}
        >
          <Paperclip size={18} aria-hidden="true" />
          Attach files…
        </button>
        {attachments.length > 0 && (
          <ul>
            {attachments.map(({ id, name, size }) => (
              <li key={id}>
                <span>
                  {name} ({Math.ceil(size / 1024)} KiB)
                </span>
                <button
                  type="button"
                  className="quiet"
                  aria-label={`Remove ${name}`}
                  disabled={queued}
                  onClick={() => void work.run(() => letter.detach(id))}
                >
                  Remove
                </button>
              </li>
            ))}
          </ul>
        )}
      </div>
      {isConfirming && (
        <div className="notice calm" role="alert" tabIndex={-1} ref={bringForward}>
          <span className="message">
            Send to <bdi>{to}</bdi>?
          </span>
          <button type="button" onClick={() => void saveAndClose(true)}>
            Confirm send
          </button>
          <button type="button" onClick={() => setConfirming(false)}>
            Keep editing
          </button>
        </div>
      )}
    </DialogForm>
  );
}

/** The next Tab reaches its buttons. A second Enter by mistake sends nothing. */
function bringForward(question: HTMLElement | null) {
  question?.focus();
}
