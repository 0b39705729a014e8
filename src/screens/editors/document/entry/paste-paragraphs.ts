// Paragraphs that were selected up to the beginning of the next one, such as a whole chapter.
// They come with their last line end, and nothing of the next paragraph: the toolkit would give
// its settings to the text behind them, and make a heading or a list item of it.

import { Slice } from "@tiptap/pm/model";
import { Selection, type Transaction } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/** For the editor's property `handleDrop`. */
export function dropParagraphs(
  view: EditorView,
  { clientX, clientY }: DragEvent,
  slice: Slice,
  isMoved: boolean,
): boolean {
  const place = view.posAtCoords({ left: clientX, top: clientY });
  if (!place) return false;
  const { tr } = view.state;
  if (isMoved) tr.deleteSelection();
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(place.pos))));
  if (!pasteParagraphs(tr, slice)) return false;
  view.focus();
  view.dispatch(tr.setMeta("uiEvent", "drop"));
  return true;
}

/** Puts them at the selection. Gives nothing when the content ends otherwise. */
export function pasteParagraphs(
  tr: Transaction,
  { content, openStart, openEnd }: Slice,
): Transaction | undefined {
  const { $from, $to, empty } = tr.selection;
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
