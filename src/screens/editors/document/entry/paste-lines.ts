// Text of several lines on its way into the document. Its last line end is one, too: a chapter or an
// item that was selected up to the beginning of the next leaves that as it is.

import { Fragment, Slice, type Node, type NodeType, type ResolvedPos } from "@tiptap/pm/model";
import { Selection, type Transaction } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import {
  deleteLines,
  depthAround,
  isList,
  joinLines,
  lastLine,
  replaceLines,
} from "../edits/join-lines";

/** For the editor's property `handleDrop`. */
export function dropLines(
  view: EditorView,
  { clientX, clientY }: DragEvent,
  slice: Slice,
  isMoved: boolean,
): boolean {
  const place = view.posAtCoords({ left: clientX, top: clientY });
  if (!place) return false;
  const { tr } = view.state;
  if (isMoved && !deleteLines(tr)) tr.deleteSelection();
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(place.pos))));
  if (!pasteLines(tr, slice)) return false;
  view.focus();
  view.dispatch(tr.setMeta("uiEvent", "drop"));
  return true;
}

/** Puts them at the selection. Gives nothing when there is only one. */
export function pasteLines(tr: Transaction, slice: Slice): Transaction | undefined {
  const { $from, $to } = tr.selection;
  const { parent } = $from;
  if (!parent.isTextblock || !$to.parent.isTextblock) return undefined;
  const pasted = withoutSurroundings(slice, $from.node(depthAround($from)).type);
  const lines = linesOf(pasted);
  if (!lines) return undefined;
  const isEmptyHeading = parent.type.name === "heading" && parent.content.size === 0;
  const waitsForWords = isEmptyHeading && lines.firstChild!.type.name === "paragraph";
  const goesOn = $from.parentOffset > 0 || waitsForWords;
  // Whole items keep their levels, and what stood above or below a list can go back there.
  const isWhole = !goesOn && pasted.content.content.some(isList) && !lastLine(lines)?.content.size;
  const endsInList = isList(pasted.content.lastChild);
  const isKept = isList(lines.firstChild)
    ? isWhole || (!endsInList && endsList($to))
    : endsInList && beginsList($from);
  const blocks = isKept ? lines : itemsOf(lines, $from, goesOn);
  const isDivided = goesOn && $from.sameParent($to);
  const isPasted = replaceLines(tr, (before, after) => {
    const { content } = joinLines(before, blocks, "before", goesOn);
    // Of two lists that the selection reached into, each stays what it was.
    const [last, next] = [before.lastChild, after.firstChild];
    const areTwoKinds = isList(last) && isList(next) && last?.type !== next?.type;
    return joinLines(content, beginAnew(after, isDivided), areTwoKinds ? undefined : "after");
  });
  return isPasted ? tr : undefined;
}

/** Nothing for words within one line. */
function linesOf({ content, openEnd }: Slice): Fragment | undefined {
  const last = content.lastChild;
  if (!last || openEnd === 0) return undefined;
  // Of the next paragraph, heading or table there is only its beginning.
  if (last.nodeSize === 2 * openEnd)
    return content.replaceChild(content.childCount - 1, last.type.schema.nodes.paragraph!.create());
  let lines = 0;
  content.descendants(({ isTextblock }) => void (lines += isTextblock ? 1 : 0));
  return lines > 1 ? content : undefined;
}

/** Within a list, lines and items from elsewhere are items like the one at their place. */
function itemsOf(lines: Fragment, $place: ResolvedPos, goesOn: boolean): Fragment {
  const around = depthAround($place);
  let content = $place.depth > around + 1 && itemsIn(lines, $place.node(-1), goesOn);
  if (!content) return lines;
  for (let depth = $place.depth - 2; depth > around; depth -= 1)
    content = Fragment.from($place.node(depth).copy(content));
  return content;
}

/**
 * Pictures and tables belong to the item above them. Gives nothing for a list that comes alone, and
 * begins with a lower item or has one meet the text behind.
 */
function itemsIn(
  { content: blocks, firstChild: list }: Fragment,
  item: Node,
  goesOn: boolean,
): Fragment | undefined {
  if (blocks.length > 1 || !isList(list)) {
    const items: Node[] = [];
    for (const block of blocks) {
      const above = block.isAtom || block.type.name === "table" ? items.pop() : undefined;
      if (isList(block)) items.push(...block.children);
      else items.push(item.copy(above ? above.content.addToEnd(block) : Fragment.from(block)));
    }
    return Fragment.from(items);
  }
  const { content } = list!;
  const [first, last] = [content.firstChild!, content.lastChild!];
  if (first === last && isList(first.firstChild)) return itemsIn(first.content, item, goesOn);
  const isLower = isList(first.firstChild) || (!goesOn && isList(last.lastChild));
  return isLower ? undefined : content;
}

const beginsList = ($place: ResolvedPos) =>
  $place.pos === Selection.near($place.doc.resolve($place.before(depthAround($place) + 1))).from;

const endsList = ($place: ResolvedPos) =>
  $place.pos === Selection.near($place.doc.resolve($place.after(depthAround($place) + 1)), -1).to;

/**
 * What was selected within one cell comes without it, and without the item around its table. So does
 * what was selected within a quotation, where it goes into one.
 */
function withoutSurroundings(slice: Slice, around: NodeType): Slice {
  let found = slice;
  let { content, openStart, openEnd } = slice;
  while (openStart > 0 && openEnd > 0 && content.childCount === 1) {
    const { type, content: inner } = content.firstChild!;
    [content, openStart, openEnd] = [inner, openStart - 1, openEnd - 1];
    if (type === around || type.spec.tableRole?.endsWith("cell"))
      found = new Slice(content, openStart, openEnd);
  }
  return found;
}

/** The text behind, as with Enter: no heading without words, and no second page break. */
function beginAnew(content: Fragment, isDivided: boolean): Fragment {
  const first = content.firstChild!;
  const { type, attrs, content: words } = first;
  if (!first.isTextblock) return content.replaceChild(0, first.copy(beginAnew(words, isDivided)));
  const line = words.size > 0 ? type : type.schema.nodes.paragraph!;
  const look = isDivided ? { ...attrs, pageBreakBefore: null } : attrs;
  return content.replaceChild(0, line.create(look, words));
}
