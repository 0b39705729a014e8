// What the dialogs of a document share: how they change it, and how they go.

import { flushSync } from "react-dom";
import { applyChange } from "../edits/apply-change";
import type { OpenDocument } from "../open-document";
import { focusSelection } from "../selection/show-selection";

/**
 * Runs a change. Gives the sentence when it was refused, for the dialog to show; the
 * window's message line has it too.
 */
export function applyFromDialog(document: OpenDocument, change: () => unknown) {
  const { props } = document;
  props.report("");
  const refusal = applyChange(change);
  // The page shows it before the dialog gives the keyboard back, which lays the text out.
  flushSync(() => document.setView({}));
  if (refusal) props.report(refusal);
  return refusal;
}

/** The keyboard goes on where it was, or where a search ended. */
export function closeDialog(document: OpenDocument): void {
  // The text can't take the keyboard before the dialog is gone.
  flushSync(() => document.showDialog(null));
  focusSelection(document.editor.view);
}
