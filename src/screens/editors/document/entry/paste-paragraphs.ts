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
export function pasteParagraphs(tr: Transaction, slice: Slice): Transaction | undefined {
  const { content, openStart, openEnd } = withoutCell(slice);
  const { $from, $to, empty } = tr.selection;
  const isBeginning = empty && $from.parentOffset === 0;
  const paragraphs = withoutNext(content, openEnd);
  if (!paragraphs?.size) {
    // At the beginning of an item, the toolkit would make a list of its own within that item.
    const joinsItem = isBeginning && beginsItem($from) && isOneList(content) && openEnd > 0;
    return joinsItem
      ? tr.replace($from.pos, $from.pos, Slice.maxOpen(withoutItemAbove(content), false))
      : undefined;
  }
  if (!$to.parent.isTextblock) return undefined;
  const { type, attrs, content: words } = $to.parent;
  const waitsForWords = type.name === "heading" && words.size === 0;
  if (isBeginning && !waitsForWords) {
    const whole = withoutItemAbove(paragraphs);
    const joinsList = isOneList(whole) && beginsItem($from);
    const place = tr.doc.resolve($from.before(joinsList ? $from.depth - 1 : $from.depth));
    const blocks = joinsList ? whole.firstChild!.content : whole;
    if (place.parent.canReplace(place.index(), place.index(), blocks))
      return tr.insert(place.pos, blocks);
  }
  // The last line end is as with Enter: it begins the next item in a list, no heading without
  // words, and no second page break.
  const isDivided = $from.sameParent($to);
  const rest = {
    type: $to.parentOffset < words.size ? type : type.schema.nodes.paragraph!,
    attrs: isDivided ? { ...attrs, pageBreakBefore: null } : attrs,
  };
  if (beginsItem($to)) tr.split($to.pos, 2, [null, rest]);
  else tr.split($to.pos, 1, [rest]);
  tr.setSelection(Selection.near(tr.doc.resolve($to.pos + 1)));
  const { openEnd: lastLine } = Slice.maxOpen(paragraphs, false);
  return tr.replaceRange($from.pos, $to.pos, new Slice(paragraphs, openStart, lastLine));
}

/** What was selected within one cell comes without it, and without the item around its table. */
function withoutCell(slice: Slice): Slice {
  let found = slice;
  let { content, openStart, openEnd } = slice;
  while (openStart > 0 && openEnd > 0 && content.childCount === 1) {
    const { type, content: inner } = content.firstChild!;
    [content, openStart, openEnd] = [inner, openStart - 1, openEnd - 1];
    if (type.spec.tableRole?.endsWith("cell")) found = new Slice(content, openStart, openEnd);
  }
  return found;
}

/** Items that were selected without the one above them are no longer below one. */
function withoutItemAbove(content: Fragment): Fragment {
  const list = content.firstChild!;
  const above = isList(list) && list.firstChild!;
  if (!above || !isList(above.firstChild!)) return content;
  const below = withoutItemAbove(above.content);
  if (content.childCount + list.childCount + above.childCount === 3) return below;
  const items = below.firstChild!.content;
  const last = items.lastChild!;
  const rest = last.content.append(below.cut(below.firstChild!.nodeSize));
  const all = items.replaceChild(items.childCount - 1, last.copy(rest));
  return content.replaceChild(0, list.copy(all.append(list.content.cut(above.nodeSize))));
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
