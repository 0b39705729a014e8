// Paragraphs that were selected up to the beginning of the next one, such as a whole chapter.
// They come with their last line end, and nothing of the next paragraph: the toolkit would give
// its settings to the text behind them, and make a heading or a list item of it.

import { Slice } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";

/** Gives nothing when the content ends otherwise. */
export function pasteParagraphs(
  { selection, tr }: EditorState,
  { content, openStart, openEnd }: Slice,
): Transaction | undefined {
  const { $from, $to, empty } = selection;
  const next = content.lastChild;
  const isNextEmpty = next?.nodeSize === 2 * openEnd; // also within a list
  if (!isNextEmpty || content.childCount === 1 || !$to.parent.isTextblock) return undefined;
  const paragraphs = content.cut(0, content.size - next.nodeSize);
  const index = $from.index(-1);
  const standBefore =
    empty &&
    $from.parentOffset === 0 &&
    openStart === 1 &&
    paragraphs.firstChild!.isTextblock &&
    $from.node(-1).canReplace(index, index, paragraphs);
  return standBefore
    ? tr.insert($from.before(), paragraphs)
    : tr.replaceSelection(new Slice(paragraphs.addToEnd($to.parent.copy()), openStart, 1));
}
