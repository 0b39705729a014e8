// The frame of every dialog: a title, a close button and the caller's content.
// The caller decides when it shows by drawing it or not. What lies behind is out
// of reach of pointer, keyboard and screen readers, and when the dialog goes, the
// focus returns to where it was. It doesn't go with words that would be lost,
// unless the user gives them up.

import { X } from "lucide-react";
import {
  createContext,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ReactNode,
} from "react";
import { createPortal } from "react-dom";
import { IconButton } from "../../look/icon-button";
import { NoticeIsNews, WindowNotice, WindowReport } from "../../look/window-notice";
import type { Flush } from "../editor-props";
import { wayBack } from "../way-back";
import { holdsLines } from "./confirm-with-enter";
import { addDialog, type OpenDialog } from "./open-dialogs";

type ModalProps = {
  title: string;
  /** Called by the close button and by Escape, and by a `CloseButton` in the content. */
  onClose: () => void;
  /**
   * Whether something in it would be lost: then whoever closes it is asked first. Without this,
   * that is so once somebody has written in a field of several lines.
   */
  isUnsaved?: boolean | undefined;
  /** Keeps what stands in it by itself. Awaited before the window closes. */
  keep?: Flush;
  /** Something is under way that must end first: until then it stays open. */
  isBusy?: boolean | undefined;
  /**
   * A failure that the content shows. It needs no second line as a message of the window, and
   * when the dialog goes, that message goes with it.
   */
  shown?: string | undefined;
  /** Any other key than Escape, wherever the keyboard is. */
  onKey?: (event: KeyboardEvent) => void;
  children: ReactNode;
};

const CloseDialog = createContext(() => {});

export function Modal(props: ModalProps) {
  const { title, onClose, isUnsaved, keep, isBusy = false, shown, onKey, children } = props;
  const backdrop = useRef<HTMLDivElement>(null);
  const dialog = useRef<HTMLElement>(null);
  const entered = useRef(new Set<HTMLElement>()); // the fields
  /** Leads back to where the user was when he was asked. */
  const [question, setQuestion] = useState<() => void>();
  const safeAnswer = useRef<HTMLButtonElement>(null);
  const message = useNewNotice(shown);
  const isNews = useContext(NoticeIsNews);
  useGoingNotice(shown);
  // Read before a field of the content can take the focus.
  const [goBack] = useState(() => wayBack(document.activeElement));

  const wouldLose = () => isUnsaved ?? [...entered.current].some(holdsWords);

  function close() {
    if (isBusy) return;
    if (!wouldLose()) onClose();
    else if (!question) setQuestion(() => wayBack(document.activeElement));
    else safeAnswer.current?.focus(); // which brings it back into sight
  }

  function stay() {
    setQuestion(undefined);
    question!();
  }

  function hear(event: KeyboardEvent) {
    if (event.key !== "Escape") onKey?.(event);
    else if (event.isComposing) return;
    else if (question) stay();
    else close();
  }

  async function leave() {
    if (wouldLose()) throw new Error("Finish or cancel the current edit before closing.");
    await keep?.();
  }

  const isIdle = () => !isBusy && !isUnsaved && !keep && entered.current.size === 0;
  const latest = useRef<OpenDialog>({ hear, leave, isIdle, close });
  useLayoutEffect(() => {
    latest.current = { hear, leave, isIdle, close };
  });

  useLayoutEffect(() => {
    if (!dialog.current!.contains(document.activeElement)) dialog.current!.focus();
    dropSelectionOutside(dialog.current!);
    const remove = addDialog(backdrop.current!, latest);
    return () => {
      remove();
      goBack();
    };
  }, [goBack]);

  const holder = useRef<HTMLElement>(null); // had the keyboard last
  useEffect(() => {
    // A button that waits for its work loses the keyboard, and gets it back once it can be pressed.
    // On the way to the next field, nobody has it for a moment.
    const later = setTimeout(() => {
      if (document.activeElement === document.body) holder.current?.focus();
    });
    return () => clearTimeout(later);
  });

  return createPortal(
    <div className="modal-backdrop" ref={backdrop}>
      <section
        className="modal"
        role="dialog"
        aria-modal="true"
        aria-label={title}
        aria-busy={isBusy}
        tabIndex={-1}
        ref={dialog}
        onFocus={({ currentTarget, target }) => {
          if (currentTarget.contains(target)) holder.current = target;
        }}
        onInput={({ currentTarget, target }) => {
          if (!currentTarget.contains(target as Node)) return; // in a dialog that lies above
          entered.current.add(target as HTMLElement);
          setQuestion(undefined); // who writes on has answered it
        }}
      >
        <header>
          <h2>{title}</h2>
          <IconButton label={`Close ${title}`} icon={X} disabled={isBusy} onClick={close} />
        </header>
        {message && (
          <p className={isNews ? "notice calm" : "notice"} role="alert">
            {message}
          </p>
        )}
        {question && !isBusy && (
          <div className="notice" role="alert">
            <span className="message">What you have entered here isn’t saved.</span>
            <button type="button" onClick={onClose}>
              Discard
            </button>
            <button
              type="button"
              className="primary"
              ref={safeAnswer}
              autoFocus
              onClick={stay}
              onKeyDown={({ key, ctrlKey, metaKey, altKey }) => {
                // Who types on after a slip of the finger misses no letter.
                if (key.length === 1 && !ctrlKey && !metaKey && !altKey) stay();
              }}
            >
              Keep editing
            </button>
          </div>
        )}
        <CloseDialog value={close}>{children}</CloseDialog>
      </section>
    </div>,
    document.body,
  );
}

function holdsWords(field: HTMLElement): boolean {
  const text = field instanceof HTMLTextAreaElement ? field.value : field.textContent;
  return field.isConnected && holdsLines(field) && text.trim() !== "";
}

type CloseButtonProps = { disabled?: boolean; className?: string; children?: ReactNode };

/** Closes the dialog that it stands in, as Escape does. */
export function CloseButton({ children = "Cancel", ...button }: CloseButtonProps) {
  const close = useContext(CloseDialog);
  return (
    <button type="button" {...button} onClick={close}>
      {children}
    </button>
  );
}

/**
 * The window's message, once it has changed since the dialog opened. One that the content
 * has shown is no news afterwards either.
 */
function useNewNotice(shown: string | undefined) {
  const notice = useContext(WindowNotice);
  const [old, setOld] = useState(notice);
  const known = notice === shown ? notice : "";
  if (notice !== old && old !== known) setOld(known);
  return notice === old ? "" : notice;
}

/** Above unrelated work, nobody would know what was refused. */
function useGoingNotice(shown: string | undefined) {
  const notice = useContext(WindowNotice);
  const report = useContext(WindowReport);
  const refused = useRef(shown);
  const end = useRef<() => void>(undefined);
  useLayoutEffect(() => {
    refused.current = shown ?? refused.current; // the content may have taken it back
    end.current = notice && notice === refused.current ? () => report("") : undefined;
  });
  useLayoutEffect(() => () => end.current?.(), []);
}

/**
 * A field takes the selection with the focus, a list of choices leaves it in the text. There
 * the browser would look for a place that is not inert, through all of a long document.
 */
function dropSelectionOutside(dialog: Element) {
  const selection = document.getSelection();
  if (!dialog.contains(selection?.anchorNode ?? null)) selection?.removeAllRanges();
}
