// What the dialog "Find and replace" does to the document.

import { TextSelection, type Transaction } from "@tiptap/pm/state";
import { Fragment, type Node } from "@tiptap/pm/model";
import type { OpenDocument } from "../open-document";
import { hiddenMark, isHidden } from "../tracking/hidden-text";
import { findText, type Match } from "./find-text";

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
  // From the last to the first, so that the positions ahead still hold.
  for (const match of matches.reverse()) replaceMatch(tr, match, replacement);
  view.dispatch(tr);
}

/**
 * The new text looks like the first character of the old, and is commented and linked
 * like it. Notes, citations and hidden text within the old text stay behind the new.
 */
function replaceMatch(tr: Transaction, { from, to }: Match, replacement: string) {
  const first = tr.doc.nodeAt(from)!;
  const kept: Node[] = replacement ? [tr.doc.type.schema.text(replacement, first.marks)] : [];
  const hidden = hiddenMark(tr.doc);
  tr.doc.nodesBetween(from, to, (node) => {
    const isReplaced = (node.isText && !isHidden(node, hidden)) || node.type.name === "hardBreak";
    if (node.isInline && !isReplaced) kept.push(node);
  });
  tr.replaceWith(from, to, Fragment.from(kept));
}
