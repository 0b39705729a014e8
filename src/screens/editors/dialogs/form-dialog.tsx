// A dialog that asks for something and does one thing with it. What is refused, and why,
// stands in the dialog; the fields keep what was typed.

import { useContext, useEffect, useRef, useState, type FormEvent, type ReactNode } from "react";
import { failureMessage } from "../../failure-message";
import { WindowNotice } from "../../look/window-notice";
import { Modal } from "./modal";

/** Why something was not done, as a sentence for the user. Nothing when it was. */
export type Refusal = string | undefined | void;

type FormDialogProps = {
  title: string;
  /** What the main button says. */
  action: string;
  /** Does it. A refusal, given or thrown, leaves the dialog open; otherwise it closes. */
  onApply: () => Refusal | Promise<Refusal>;
  onClose: () => void;
  /** What is wrong with the input as it stands. Until it is put right, nothing is done. */
  problem?: string;
  /** Something is still to be entered. */
  incomplete?: boolean;
  /** Whether there is a "Cancel" beside the main button. */
  cancel?: boolean;
  /** The fields. The first one gets the keyboard. */
  children: ReactNode;
};

export function FormDialog(props: FormDialogProps) {
  const { title, action, onApply, onClose, problem, incomplete, cancel = true, children } = props;
  const [refusal, setRefusal] = useState<string>();
  const { isBusy, run } = useWork();
  const form = useRef<HTMLFormElement>(null);
  const notice = useContext(WindowNotice);
  const sentence = problem || refusal;

  useEffect(() => focusFirstField(form.current!), []);

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (isBusy || problem || incomplete || !checkFields(form.current!)) return;
    const refused = await run(onApply);
    setRefusal(refused);
    if (!refused) onClose();
  }

  return (
    // What the dialog says itself needs no second line as a message of the window.
    <WindowNotice value={notice === refusal ? "" : notice}>
      <Modal title={title} onClose={onClose}>
        <form
          className="zezavav-form"
          ref={form}
          noValidate
          onSubmit={(event) => void submit(event)}
        >
          {children}
          {sentence && <Alert key={sentence}>{sentence}</Alert>}
          <div className="dialog-actions">
            {cancel && (
              <button type="button" disabled={isBusy} onClick={onClose}>
                Cancel
              </button>
            )}
            <button
              type="submit"
              className="primary"
              disabled={isBusy || !!problem || incomplete === true}
            >
              {action}
            </button>
          </div>
        </form>
      </Modal>
    </WindowNotice>
  );
}

function focusFirstField(form: HTMLFormElement) {
  if (form.contains(document.activeElement)) return;
  const field = form.querySelector<HTMLElement>(":is(input, select, textarea):enabled");
  field?.focus();
  // Typing replaces a number, and goes on with a text.
  if (field instanceof HTMLInputElement && field.type === "number") field.select();
  if (field instanceof HTMLTextAreaElement) field.selectionStart = field.value.length;
}

/**
 * Shows the browser's hint at the first field that is wrong. A field that nobody touched
 * is never wrong: files hold values that no step of a field would reach.
 */
function checkFields(form: HTMLFormElement): boolean {
  for (const field of form.querySelectorAll<HTMLInputElement>("input, select, textarea"))
    if (!("untouched" in field.dataset) && !field.reportValidity()) return false;
  return true;
}

function Alert({ children }: { children: string }) {
  const line = useRef<HTMLParagraphElement>(null);
  useEffect(() => line.current!.scrollIntoView?.({ block: "nearest" }), []);
  return (
    <p className="field-error" role="alert" ref={line}>
      {children}
    </p>
  );
}

/** Runs one piece of work at a time. Its buttons are disabled meanwhile. */
function useWork() {
  // Meanwhile it has the button or field that gets the keyboard back.
  const [busy, setBusy] = useState<HTMLElement>();

  useEffect(() => () => busy?.focus(), [busy]);

  async function run(work: () => Refusal | Promise<Refusal>): Promise<string | undefined> {
    try {
      const result = work();
      if (!(result instanceof Promise)) return result || undefined;
      setBusy(document.activeElement as HTMLElement);
      return (await result) || undefined;
    } catch (failure) {
      return failureMessage(failure);
    } finally {
      setBusy(undefined);
    }
  }
  return { isBusy: busy !== undefined, run };
}
