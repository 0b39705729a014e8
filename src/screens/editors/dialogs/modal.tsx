// The frame of every dialog: a title, a close button and the caller's content.
// The caller decides when it shows by drawing it or not. What lies behind is out
// of reach of pointer, keyboard and screen readers, and when the dialog goes, the
// focus returns to where it was.

import { X } from "lucide-react";
import { useContext, useEffect, useLayoutEffect, useRef, useState, type ReactNode } from "react";
import { createPortal } from "react-dom";
import { IconButton } from "../../look/icon-button";
import { ClearNotice, NoticeIsNews, WindowNotice } from "../../look/window-notice";
import { wayBack } from "../way-back";

type ModalProps = {
  title: string;
  /** Called by the close button and by Escape. */
  onClose: () => void;
  /** Something is under way that must end first: until then it stays open. */
  isBusy?: boolean | undefined;
  /**
   * A failure that the content shows. It needs no second line as a message of the window, and
   * when the dialog goes, that message goes with it.
   */
  shown?: string | undefined;
  children: ReactNode;
};

export function Modal({ title, onClose, isBusy = false, shown, children }: ModalProps) {
  const backdrop = useRef<HTMLDivElement>(null);
  const dialog = useRef<HTMLElement>(null);
  const close = useRef<() => void>(undefined);
  const message = useNewNotice(shown);
  const isNews = useContext(NoticeIsNews);
  useGoingNotice(shown);
  // Read before a field of the content can take the focus.
  const [goBack] = useState(() => wayBack(document.activeElement));

  useLayoutEffect(() => {
    close.current = isBusy ? undefined : onClose;
  });

  useLayoutEffect(() => {
    if (!dialog.current!.contains(document.activeElement)) dialog.current!.focus();
    dropSelectionOutside(dialog.current!);
    const uncover = coverPage(backdrop.current!);
    return () => {
      uncover();
      goBack();
    };
  }, [goBack]);

  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key === "Escape") close.current?.();
    };
    window.addEventListener("keydown", closeOnEscape);
    return () => window.removeEventListener("keydown", closeOnEscape);
  }, []);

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
      >
        <header>
          <h2>{title}</h2>
          <IconButton label={`Close ${title}`} icon={X} disabled={isBusy} onClick={onClose} />
        </header>
        {message && (
          <p className={isNews ? "notice calm" : "notice"} role="alert">
            {message}
          </p>
        )}
        {children}
      </section>
    </div>,
    document.body,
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
  const clear = useContext(ClearNotice);
  const refused = useRef(shown);
  const end = useRef<() => void>(undefined);
  useLayoutEffect(() => {
    refused.current = shown ?? refused.current; // the content may have taken it back
    end.current = notice && notice === refused.current ? clear : undefined;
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

const covers: Element[] = [];

/** Makes everything but the topmost dialog inert, and gives the way back. */
function coverPage(cover: Element) {
  covers.push(cover);
  updateInert();
  return () => {
    covers.splice(covers.indexOf(cover), 1);
    updateInert();
  };
}

function updateInert() {
  const top = covers.at(-1);
  for (const element of document.body.children)
    if (element instanceof HTMLElement) element.inert = top !== undefined && element !== top;
}
