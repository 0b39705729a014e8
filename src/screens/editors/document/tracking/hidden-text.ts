// Text that the review display hides is no place for the cursor: the browser may take no key
// there, and loses what an input method composes. So the cursor stands behind such text, and
// a selection ends before it.

import type { Node, ResolvedPos } from "@tiptap/pm/model";
import { TextSelection, type EditorState, type Transaction } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { reviewOf } from "../model/review";

const hiddenMarks = { markup: undefined, final: "deletion", original: "insertion" };

/** The mark whose text isn't shown, if there is one. */
export function hiddenMark(doc: Node): string | undefined {
  return hiddenMarks[reviewOf(doc).display];
}

export function isHidden({ marks }: Node, hidden: string | undefined): boolean {
  return hidden !== undefined && marks.some(({ type }) => type.name === hidden);
}

/** The cursor's place, or the one behind what is hidden right after it. */
export function behindHiddenText({ doc, selection }: EditorState): ResolvedPos {
  const hidden = hiddenMark(doc);
  let $pos = selection.$from;
  while ($pos.nodeAfter && isHidden($pos.nodeAfter, hidden))
    $pos = doc.resolve($pos.pos + $pos.nodeAfter.nodeSize);
  return $pos;
}

/**
 * For a plugin's `appendTransaction`. Who selects words means those that show: hidden text at
 * the ends of a selection isn't part of it, unless there is nothing else.
 */
export function selectShownText(
  _edits: readonly Transaction[],
  _before: EditorState,
  state: EditorState,
): Transaction | null {
  const { doc, selection, tr } = state;
  const hidden = hiddenMark(doc);
  if (!hidden || selection.empty || !(selection instanceof TextSelection)) return null;
  const $from = behindHiddenText(state);
  let { $to } = selection;
  while ($to.nodeBefore && isHidden($to.nodeBefore, hidden))
    $to = doc.resolve($to.pos - $to.nodeBefore.nodeSize);
  const isSame = $from.pos === selection.from && $to.pos === selection.to;
  if (isSame || $from.pos >= $to.pos) return null;
  const isForwards = selection.anchor < selection.head;
  return tr.setSelection(
    isForwards ? new TextSelection($from, $to) : new TextSelection($to, $from),
  );
}

/** Takes the cursor out of it, also where only the browser has it there. */
export function leaveHiddenText(view: EditorView): void {
  const { state, dom } = view;
  const mark = hiddenMark(state.doc);
  const cursor = dom.ownerDocument.getSelection();
  const around = () => cursor?.focusNode?.parentElement?.closest(`.review-${mark}`);
  if (!mark || !state.selection.empty || !around()) return;

  const $behind = behindHiddenText(state);
  if ($behind.pos !== state.selection.from)
    view.dispatch(state.tr.setSelection(new TextSelection($behind)));
  const left = around();
  if (!left) return;
  const place = dom.ownerDocument.createRange();
  place.selectNode(left);
  cursor!.collapse(place.endContainer, place.endOffset);
}
