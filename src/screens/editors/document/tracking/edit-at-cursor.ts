// Keys at the cursor write and delete what the user sees. To the browser, struck-out text
// is a part of the words beside it. Text that the review display hides is no place for its
// cursor, and goes with the letter beside it. So edits near such text are made here.

import type { ResolvedPos } from "@tiptap/pm/model";
import { TextSelection, type EditorState } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { reviewOf } from "../model/to-model";
import { typeText } from "../edits/type-text";

const hiddenMarks = { markup: "", final: "deletion", original: "insertion" };

/** The browser may take no key where its cursor is in hidden text, so there it steps out. */
export function leaveHiddenText(view: EditorView): void {
  const { state, dom } = view;
  const hiddenMark = hiddenMarks[reviewOf(state.doc).display];
  const cursor = dom.ownerDocument.getSelection();
  const hidden = () => cursor?.focusNode?.parentElement?.closest(`.review-${hiddenMark}`);
  if (!hiddenMark || !state.selection.empty || !hidden()) return;

  const $behind = behindHiddenText(state);
  if ($behind.pos !== state.selection.from)
    view.dispatch(state.tr.setSelection(new TextSelection($behind)));
  const left = hidden();
  if (!left) return;
  const place = dom.ownerDocument.createRange();
  place.selectNode(left);
  cursor!.collapse(place.endContainer, place.endOffset);
}

/** The cursor's place, or the one behind what is hidden right after it. */
export function behindHiddenText({ doc, selection }: EditorState): ResolvedPos {
  const hiddenMark = hiddenMarks[reviewOf(doc).display];
  let $pos = selection.$from;
  while ($pos.nodeAfter?.marks.some(({ type }) => type.name === hiddenMark))
    $pos = doc.resolve($pos.pos + $pos.nodeAfter.nodeSize);
  return $pos;
}

/** Tells whether it took the place of the browser's own edit. */
export function editAtCursor(view: EditorView, event: InputEvent): boolean {
  if (view.composing || event.isComposing) return false;
  const isDone =
    event.inputType === "insertText" ? insertText(view, event) : deleteText(view, event);
  if (isDone) event.preventDefault();
  return isDone;
}

function insertText(view: EditorView, { data }: InputEvent): boolean {
  const isAllShown = reviewOf(view.state.doc).display === "markup";
  return !isAllShown && Boolean(data) && typeText(view, data!);
}

function deleteText(view: EditorView, event: InputEvent): boolean {
  const { doc, selection, tr } = view.state;
  const [range] = event.getTargetRanges();
  if (!range || !event.inputType.startsWith("delete") || !selection.empty) return false;
  const from = view.posAtDOM(range.startContainer, range.startOffset);
  const to = view.posAtDOM(range.endContainer, range.endOffset);
  if (!doc.resolve(from).sameParent(doc.resolve(to))) return false;

  const { enabled, display } = reviewOf(doc);
  const deleted: { start: number; end: number }[] = [];
  let hasOthers = false;
  doc.nodesBetween(from, to, (node, pos) => {
    if (!node.isInline) return;
    const stays = node.marks.some(
      ({ type }) => type.name === hiddenMarks[display] || (enabled && type.name === "deletion"),
    );
    hasOthers ||= stays;
    if (!stays)
      deleted.push({ start: Math.max(from, pos), end: Math.min(to, pos + node.nodeSize) });
  });
  const isAllShown = display === "markup" && !hasOthers;
  if (isAllShown || deleted.length === 0) return false;

  const isForwards = event.inputType.endsWith("Forward");
  const cursor = isForwards ? deleted.at(-1)!.end : deleted[0]!.start;
  for (const { start, end } of deleted.toReversed()) tr.delete(start, end);
  tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map(cursor)));
  view.dispatch(tr.scrollIntoView());
  return true;
}
