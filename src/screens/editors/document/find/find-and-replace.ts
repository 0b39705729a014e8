// What the dialog "Find and replace" does to the document.

import { TextSelection } from "@tiptap/pm/state";
import { replaceText } from "../edits/replace-text";
import type { OpenDocument } from "../open-document";
import { hiddenMark, isHidden } from "../tracking/hidden-text";
import { findText } from "./find-text";

type Searched = Pick<OpenDocument, "editor" | "props">;

/**
 * Selects the next match after the selection, or the first one when none follows. False
 * when there is no match: then the selection stays.
 */
export function findNext({ editor, props }: Searched, query: string): boolean {
  if (!query) return false;
  const { state, view } = editor;
  const matches = findText(state.doc, query);
  const match = matches.find(({ from }) => from >= state.selection.to) ?? matches[0];
  props.report(match ? "" : "No matching text found.");
  if (!match) return false;
  view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, match.from, match.to)));
  return true;
}

/** One edit of the user's, with one undo, that "Track changes" records or refuses. */
export function replaceAll({ editor, props }: Searched, query: string, replacement: string): void {
  if (!query) return;
  const { state, view } = editor;
  const matches = findText(state.doc, query);
  props.report(matches.length > 0 ? "" : "No matching text found.");
  if (matches.length === 0) return;
  const { tr } = state;
  const hidden = hiddenMark(state.doc);
  replaceText(tr, matches, replacement, (node) => isHidden(node, hidden));
  view.dispatch(tr);
}
