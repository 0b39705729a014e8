// What the dialog "Find and replace" does to the document.

import type { Node } from "@tiptap/pm/model";
import { TextSelection } from "@tiptap/pm/state";
import type { OpenDocument } from "../open-document";
import { hiddenMark, isHidden } from "../tracking/hidden-text";
import { editText } from "../tracking/text-edits";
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
  const renewed = (found: readonly Node[]) => inPlaceOf(found, replacement, hidden);
  editText(
    tr,
    matches.map((match) => ({ ...match, content: renewed(match.content) })),
  );
  view.dispatch(tr);
}

/**
 * The new text looks like the first character of the old, and is commented and linked
 * like it. Notes, citations and hidden text within the old text stay behind the new.
 */
function inPlaceOf(found: readonly Node[], replacement: string, hidden?: string): Node[] {
  const { type, marks } = found[0]!;
  const kept = found.filter(
    (node) => !(node.isText && !isHidden(node, hidden)) && node.type.name !== "hardBreak",
  );
  return replacement ? [type.schema.text(replacement, marks), ...kept] : kept;
}
