// A dialog around one form. What is refused, and why, stands in it, and the fields keep
// what was typed. `FormDialog` is the usual one; this is for those with more than one
// thing to do.

import { useEffect, useRef, type FormEvent, type ReactNode } from "react";
import { checkFields } from "./check-fields";
import { confirmWithEnter } from "./confirm-with-enter";
import type { DialogWork } from "./dialog-work";
import { Modal } from "./modal";

type DialogFormProps = {
  title: string;
  work: DialogWork;
  /** What is wrong with the input as it stands. */
  problem?: string | undefined;
  /** Called by the submit button and by Enter, when the fields keep their limits. */
  onSubmit: () => void;
  onClose: () => void;
  /** As for every `Modal`. */
  isUnsaved?: boolean | undefined;
  /** The buttons, the main one last. */
  actions: ReactNode;
  /** It stays open until its work is done. */
  staysWhileBusy?: boolean | undefined;
  /** There is more than fits beside each other in an ordinary dialog. */
  wide?: boolean | undefined;
  /** What belongs to the dialog, but not to its input. */
  below?: ReactNode;
  /** The fields. The first one gets the keyboard. */
  children: ReactNode;
};

export function DialogForm(props: DialogFormProps) {
  const { title, work, problem, onSubmit, onClose, isUnsaved, actions, wide, below } = props;
  const isHeldOpen = props.staysWhileBusy && work.isBusy;
  const form = useRef<HTMLFormElement>(null);
  const sentence = problem || work.refusal;

  useEffect(() => focusFirstField(form.current!), []);

  // What had the keyboard may be gone, such as the button of a removed entry.
  useEffect(() => {
    if (document.activeElement === document.body) focusFirstField(form.current!);
  });

  function submit(event: FormEvent) {
    event.preventDefault();
    if (!work.isBusy && checkFields(form.current!)) onSubmit();
  }

  return (
    <Modal
      title={title}
      onClose={onClose}
      isUnsaved={isUnsaved}
      isBusy={isHeldOpen}
      shown={work.refusal}
    >
      <form
        className={wide ? "zezavav-form wide" : "zezavav-form"}
        ref={form}
        noValidate
        onKeyDownCapture={confirmWithEnter}
        onSubmit={submit}
      >
        <fieldset className="dialog-fields" disabled={work.isBusy}>
          {props.children}
        </fieldset>
        {sentence && <Alert key={sentence}>{sentence}</Alert>}
        <div className="dialog-actions">{actions}</div>
      </form>
      {below}
    </Modal>
  );
}

function focusFirstField(form: HTMLFormElement) {
  if (form.contains(document.activeElement)) return;
  const field =
    form.querySelector<HTMLElement>(":is(input, select, textarea):enabled") ??
    form.querySelector<HTMLElement>("[type=submit]:enabled"); // Enter does it there, too
  field?.focus();
  // Typing replaces what is proposed, and goes on with the start of an address or a long text.
  if (field instanceof HTMLInputElement && !field.value.endsWith("://")) field.select();
  if (field instanceof HTMLTextAreaElement) field.selectionStart = field.value.length;
}

function Alert({ children }: { children: string }) {
  const line = useRef<HTMLParagraphElement>(null);
  useEffect(() => void line.current!.scrollIntoView?.({ block: "nearest" }), []);
  return (
    <p className="field-error" role="alert" ref={line}>
      {children}
    </p>
  );
}
