// What keys, dictation, emoji pickers and the spelling menu write and delete is what the user
// sees. To the browser, struck-out text is a part of the words beside it, and hidden text goes
// with the letter beside it. So edits near such text are made here, and so are those that join
// or divide paragraphs.

import type { Node } from "@tiptap/pm/model";
import { TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { replaceText } from "../edits/replace-text";
import { typeText } from "../edits/type-text";
import { reviewOf } from "../model/review";
import { hiddenMark } from "./hidden-text";
import { textBetween } from "./text-edits";
import { hasDeletion } from "./tracked-steps";

/** Tells whether it took the place of the browser's own edit. */
export function editAtCursor(view: EditorView, event: InputEvent): boolean {
  if (view.composing || event.isComposing) return false;
  const isDone = editFor(event)(view, event);
  if (isDone) event.preventDefault();
  return isDone;
}

function editFor({ inputType }: InputEvent) {
  if (inputType === "insertText") return insertText;
  return inputType === "insertReplacementText" ? correctWord : deleteText;
}

/**
 * Within a paragraph, the browser writes. Of paragraphs that it joins or divides, only HTML
 * would be left, in which comments and tracked changes can't be told.
 */
function insertText(view: EditorView, { data }: InputEvent): boolean {
  const { doc, selection } = view.state;
  if (!data) return false;
  if (/[\r\n]/.test(data)) return view.pasteText(data);
  const isInParagraph = selection.$from.sameParent(selection.$to);
  return (!isInParagraph || hiddenMark(doc) !== undefined) && typeText(view, data);
}

/** The other spelling of a word is commented and linked like it. */
function correctWord(view: EditorView, event: InputEvent): boolean {
  const word = targetOf(view, event);
  if (!word || !event.data) return false;
  const { doc, tr } = view.state;
  replaceText(
    tr,
    [{ ...word, content: textBetween(doc, word.from, word.to) }],
    event.data,
    isDeleted,
  );
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, word.from + event.data.length)));
  return true;
}

const isDeleted = ({ marks }: Node) => hasDeletion(marks);

type Range = { from: number; to: number };

function deleteText(view: EditorView, event: InputEvent): boolean {
  const { doc, selection, tr } = view.state;
  if (!event.inputType.startsWith("delete") || !selection.empty) return false;
  const target = targetOf(view, event);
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

/** What the browser would replace or delete. Nothing where it would join two paragraphs. */
function targetOf(view: EditorView, event: InputEvent): Range | undefined {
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
