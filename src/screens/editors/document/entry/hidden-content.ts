// Text that the review display hides stays where it is when the text around it is copied,
// cut or dragged away: nobody sees it go, and nobody expects it where the rest arrives.

import { Slice, type Node } from "@tiptap/pm/model";
import { TextSelection, type EditorState, type Transaction } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { untracked } from "../model/review";
import { hiddenMark, isHidden } from "../tracking/hidden-text";
import { mapNodes, withoutChanges } from "./plain-changes";

/** For the editor's property `transformCopied`. The original text is one without changes. */
export function shownContent(slice: Slice, { state }: EditorView): Slice {
  const mark = hiddenMark(state.doc);
  if (!mark) return slice;
  const content = mapNodes(slice.content, (node) => (isHidden(node, mark) ? undefined : node));
  const shown = mark === "insertion" ? withoutChanges(content) : content;
  return new Slice(shown, slice.openStart, slice.openEnd);
}

/** For a plugin's `appendTransaction`: brings back what an edit has taken along. */
export function keepHiddenContent(
  edits: readonly Transaction[],
  { doc, selection }: EditorState,
  state: EditorState,
): Transaction | null {
  const mark = hiddenMark(doc);
  const edit = edits.find((tr) => ["cut", "drop"].includes(tr.getMeta("uiEvent") as string));
  if (!mark || !edit) return null;
  const taken: { place: number; node: Node }[] = [];
  for (const { $from, $to } of selection.ranges)
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (!isHidden(node, mark)) return;
      const from = Math.max($from.pos, pos);
      const to = Math.min($to.pos, pos + node.nodeSize);
      const { deletedAfter, pos: place } = edit.mapping.mapResult(from, -1);
      if (deletedAfter)
        taken.push({ place, node: node.isText ? node.cut(from - pos, to - pos) : node });
    });
  if (taken.length === 0) return null;

  const tr = untracked(state.tr);
  const later = edits.slice(edits.indexOf(edit) + 1);
  // From the last to the first, so that the places ahead still hold.
  for (const { place, node } of taken.toReversed()) {
    const $place = tr.doc.resolve(later.reduce((pos, { mapping }) => mapping.map(pos), place));
    const { pos } = $place.parent.inlineContent ? $place : TextSelection.near($place).$from;
    tr.insert(pos, node);
  }
  return tr;
}
