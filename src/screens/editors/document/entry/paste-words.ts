// What was copied or dragged from within one paragraph is text alone. Put at the beginning of
// another paragraph, the toolkit would make a heading or a list item of that one, too.

import { Slice } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";

/** Gives nothing when there is more to paste, or no other text to join: that takes all of it. */
export function pasteWords({ selection, tr }: EditorState, slice: Slice): Transaction | undefined {
  const { $from, $to, from, to } = selection;
  const joinsText = $from.sameParent($to) && $from.parent.content.size > to - from;
  const words = joinsText && $from.parent.isTextblock ? wordsOf(slice) : undefined;
  return words && tr.replaceSelection(words);
}

export function wordsOf({ content, openStart, openEnd }: Slice): Slice | undefined {
  const block = content.firstChild;
  if (!block || content.childCount > 1 || openStart === 0 || openStart !== openEnd)
    return undefined;
  if (block.isTextblock) return new Slice(block.content, 0, 0);
  return wordsOf(new Slice(block.content, openStart - 1, openEnd - 1));
}
