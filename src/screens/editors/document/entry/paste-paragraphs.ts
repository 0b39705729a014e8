// Paragraphs that were selected up to the beginning of the next one, such as a chapter or an item.
// They come with their last line end, and nothing of the next paragraph: the toolkit would give
// its settings to the text behind them, and make a heading or a list item of it.

import { Slice, type Fragment, type Node, type ResolvedPos } from "@tiptap/pm/model";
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

/** Puts them at the selection, and items of a list also when they end otherwise. */
export function pasteParagraphs(
  tr: Transaction,
  { content, openStart, openEnd }: Slice,
): Transaction | undefined {
  const { $from, $to, empty } = tr.selection;
  const isBeginning = empty && $from.parentOffset === 0;
  // At the beginning of an item, the toolkit would make a list of its own within that item.
  if (isBeginning && beginsItem($from) && isOneList(content) && openEnd > 0)
    return tr.replace($from.pos, $from.pos, new Slice(content, openStart, openEnd));
  const paragraphs = withoutNext(content, openEnd);
  if (!paragraphs?.size || !$to.parent.isTextblock) return undefined;
  const isNested = openStart > 3; // in a list whose first item has no words here
  if (isBeginning && !isNested) {
    const joinsList = isOneList(paragraphs) && beginsItem($from);
    const place = tr.doc.resolve($from.before(joinsList ? $from.depth - 1 : $from.depth));
    const blocks = joinsList ? paragraphs.firstChild!.content : paragraphs;
    if (place.parent.canReplace(place.index(), place.index(), blocks))
      return tr.insert(place.pos, blocks);
  }
  const endsInList = paragraphs.childCount === content.childCount;
  return endsInList
    ? undefined
    : tr.replaceSelection(new Slice(paragraphs.addToEnd($to.parent.copy()), openStart, 1));
}

/** The next paragraph may be the next item of a list. */
function withoutNext(content: Fragment, openEnd: number): Fragment | undefined {
  const last = content.lastChild;
  if (!last || openEnd === 0) return undefined;
  if (last.nodeSize === 2 * openEnd) return content.cut(0, content.size - last.nodeSize);
  if (!isList(last) && last.type.name !== "listItem") return undefined;
  const rest = withoutNext(last.content, openEnd - 1);
  return rest && content.replaceChild(content.childCount - 1, last.copy(rest));
}

const beginsItem = ($pos: ResolvedPos) =>
  $pos.depth > 2 && isList($pos.node(-2)) && $pos.index(-1) === 0;

const isOneList = ({ childCount, firstChild }: Fragment) => childCount === 1 && isList(firstChild!);

const isList = ({ type }: Node) => !!type.spec.group?.includes("list");
