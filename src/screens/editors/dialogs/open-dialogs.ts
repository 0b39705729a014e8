// The open dialogs, each above the one before. Only the topmost is in reach of keyboard, pointer
// and screen readers. None of them goes with words in it: whoever closes it, and whatever wants
// to come forward meanwhile, the user decides.

import type { RefObject } from "react";

export type OpenDialog = {
  hear(key: KeyboardEvent): void;
  /** False when something was entered there, or is under way. */
  isIdle(): boolean;
  close(): void;
  /** Before the window closes. Fails while something would get lost. */
  leave(): Promise<void>;
};

type Added = {
  /** What covers the page behind it. */
  cover: Element;
  dialog: RefObject<OpenDialog>;
};

const dialogs: Added[] = [];
/** What comes forward when the last dialog has closed. */
let waiting: (() => void)[] = [];

/** Gives what takes it away again. */
export function addDialog(cover: Element, dialog: RefObject<OpenDialog>): () => void {
  const added = { cover, dialog };
  if (dialogs.length === 0) window.addEventListener("keydown", tellTopmost);
  dialogs.push(added);
  updateInert();
  return () => {
    dialogs.splice(dialogs.indexOf(added), 1);
    if (dialogs.length === 0) window.removeEventListener("keydown", tellTopmost);
    updateInert();
    setTimeout(comeForward); // another dialog may take its place at once
  };
}

function tellTopmost(key: KeyboardEvent) {
  dialogs.at(-1)!.dialog.current.hear(key);
}

function updateInert() {
  const top = dialogs.at(-1)?.cover;
  for (const element of document.body.children)
    if (element instanceof HTMLElement) element.inert = top !== undefined && element !== top;
}

function comeForward() {
  if (isDialogOpen()) return;
  const ready = waiting;
  waiting = [];
  for (const show of ready) show();
}

export const isDialogOpen = () => dialogs.length > 0;

/** Shows something as soon as nobody is in a dialog that would lie above it. */
export function whenNoDialog(show: () => void): void {
  if (isDialogOpen()) waiting.push(show);
  else show();
}

/** The user wants to see something else. Dialogs in which nobody writes close for it. */
export function makeWay(): void {
  for (const { dialog } of [...dialogs].reverse()) {
    if (!dialog.current.isIdle()) return;
    dialog.current.close();
  }
}

export async function leaveDialogs(): Promise<void> {
  for (const { dialog } of [...dialogs]) await dialog.current.leave();
}
