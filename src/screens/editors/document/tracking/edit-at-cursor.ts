// Keys at the cursor write and delete what the user sees. To the browser, struck-out text
// is a part of the words beside it, and hidden text goes with the letter beside it. So
// edits near such text are made here.

import type { Node } from "@tiptap/pm/model";
import { TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { typeText } from "../edits/type-text";
import { reviewOf } from "../model/review";
import { hiddenMark } from "./hidden-text";

/** Tells whether it took the place of the browser's own edit. */
export function editAtCursor(view: EditorView, event: InputEvent): boolean {
  if (view.composing || event.isComposing) return false;
  const isDone =
    event.inputType === "insertText" ? insertText(view, event) : deleteText(view, event);
  if (isDone) event.preventDefault();
  return isDone;
}

function insertText(view: EditorView, { data }: InputEvent): boolean {
  return hiddenMark(view.state.doc) !== undefined && Boolean(data) && typeText(view, data!);
}

type Range = { from: number; to: number };

function deleteText(view: EditorView, event: InputEvent): boolean {
  const { doc, selection, tr } = view.state;
  if (!event.inputType.startsWith("delete") || !selection.empty) return false;
  const target = deletedByBrowser(view, event);
  if (!target) return false;
  const { deleted, isAll } = deletedText(doc, target);
  if (deleted.length === 0 || (isAll && !hiddenMark(doc))) return false;

  const isForwards = event.inputType.endsWith("Forward");
  const cursor = isForwards ? deleted.at(-1)!.to : deleted[0]!.from;
  for (const { from, to } of deleted.toReversed()) tr.delete(from, to);
  tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map(cursor)));
  view.dispatch(tr.scrollIntoView());
  return true;
}

/** Nothing where it would join two paragraphs. */
function deletedByBrowser(view: EditorView, event: InputEvent): Range | undefined {
  const [range] = event.getTargetRanges();
  if (!range) return undefined;
  const from = view.posAtDOM(range.startContainer, range.startOffset);
  const to = view.posAtDOM(range.endContainer, range.endOffset);
  const { doc } = view.state;
  return doc.resolve(from).sameParent(doc.resolve(to)) ? { from, to } : undefined;
}

/** What is hidden stays, and so does what is struck out while changes are tracked. */
function deletedText(doc: Node, { from, to }: Range): { deleted: Range[]; isAll: boolean } {
  const hidden = hiddenMark(doc);
  const { enabled } = reviewOf(doc);
  const deleted: Range[] = [];
  let isAll = true;
  doc.nodesBetween(from, to, (node, pos) => {
    if (!node.isInline) return;
    const stays = node.marks.some(
      ({ type }) => type.name === hidden || (enabled && type.name === "deletion"),
    );
    if (stays) isAll = false;
    else deleted.push({ from: Math.max(from, pos), to: Math.min(to, pos + node.nodeSize) });
  });
  return { deleted, isAll };
}
