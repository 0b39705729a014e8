// What was copied or dragged from within one paragraph is text alone. Put at the beginning of
// another paragraph, the toolkit would make a heading or a list item of that one, too.

import { Slice } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";
import { deleteLines } from "../edits/join-lines";
import { paragraphText } from "../edits/set-paragraph-style";

/** Gives nothing when there is more to paste, or no other text to join: that takes all of it. */
export function pasteWords({ tr }: EditorState, slice: Slice): Transaction | undefined {
  const isOverLines = deleteLines(tr); // as a letter does
  const { $from, $to, from, to } = tr.selection;
  const { parent } = $from;
  const joinsText = $from.sameParent($to) && parent.isTextblock && parent.content.size > to - from;
  const words = joinsText ? wordsOf(slice, parent.type.spec.code) : undefined;
  return words || isOverLines ? tr.replaceSelection(words ?? slice) : undefined;
}

export function wordsOf(slice: Slice, isForCode = false): Slice | undefined {
  const { content, openStart, openEnd } = slice;
  const block = content.firstChild;
  if (!block || content.childCount > 1 || openStart === 0 || openStart !== openEnd)
    return undefined;
  if (!block.isTextblock)
    return wordsOf(new Slice(block.content, openStart - 1, openEnd - 1), isForCode);
  return new Slice(isForCode ? block.content : paragraphText(block), 0, 0);
}
