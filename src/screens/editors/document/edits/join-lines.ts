// Lines put into a text or taken out of it. An item of a list is a line with a level, which it keeps
// whatever stands above it: what is cut and pasted back is the same again.

import { Fragment, type Node, type ResolvedPos } from "@tiptap/pm/model";
import { Selection, TextSelection, type Transaction } from "@tiptap/pm/state";
import { ReplaceStep } from "@tiptap/pm/transform";
import { paragraphText } from "./set-paragraph-style";

/** Blocks, and the place among them where two texts have met. */
type Lines = { content: Fragment; place: number };

/**
 * The last line of one text and the first of the other become one line, which looks like the text
 * that it begins with. `own` is the text in which the other is pasted: its lists stay as they are,
 * and take in items of the other kind, too.
 */
export function joinLines(
  before: Fragment,
  after: Fragment,
  own?: "before" | "after",
  goesOn = !!lastLine(before)?.content.size,
): Lines {
  const [[line, ...others], rest] = goesOn ? takeLine(after) : [[], after];
  const lines = editLastLine(before, (last) => {
    if (!goesOn) return [];
    const text = line && (last.type.spec.code ? line.content : paragraphText(line));
    return [last.copy(last.content.append(text ?? Fragment.empty)), ...others];
  });
  const isGone = // with its only line, and another list may stand there
    (isList(before.lastChild) && lines.childCount < before.childCount) ||
    (isList(after.firstChild) && rest.childCount < after.childCount);
  const takesAll = own && isList(own === "before" ? before.lastChild : after.firstChild);
  const isSameKind = lines.lastChild?.type === rest.firstChild?.type;
  const isReached = own || isList(after.firstChild); // by the deleted text
  const isOneList = !isGone && (takesAll || (isSameKind && isReached));
  const content = isOneList
    ? joinLists(lines, rest, own)
    : lines.append(own === "before" ? withoutItemAbove(rest) : rest);
  const place = goesOn
    ? before.size - depthOf(before, "lastChild")
    : content.size - after.size + depthOf(after, "firstChild");
  return { content, place };
}

/** Gives false within one line, and where a table is reached: that is left to the toolkit. */
export function deleteLines(tr: Transaction): boolean {
  const { selection } = tr;
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection) || $from.sameParent($to)) return false;
  const marks = $from.marksAcross($to);
  // The first line stays, unless text is left in the last one alone.
  const goesOn = $from.parentOffset > 0 || $to.parentOffset === $to.parent.content.size;
  const isDone = replaceLines(tr, (before, after) => joinLines(before, after, undefined, goesOn));
  if (isDone && marks) tr.ensureMarks(marks); // for the next letter
  return isDone;
}

/** Changes the blocks around the selection. Gives false where it reaches into a table. */
export function replaceLines(
  tr: Transaction,
  change: (before: Fragment, after: Fragment) => Lines,
): boolean {
  const { $from, $to } = tr.selection;
  const depth = Math.min(depthAround($from), depthAround($to));
  const around = $from.node(depth);
  if (depthAround($from) !== depthAround($to) || around !== $to.node(depth)) return false;
  const start = $from.start(depth);
  const old = around.content;
  const { content, place } = change(old.cut(0, $from.pos - start), old.cut($to.pos - start));
  const difference = old.findDiffStart(content);
  if (difference !== null) {
    const from = Math.min(difference, $from.pos - start); // the line behind may begin alike
    const end = old.findDiffEnd(content)!;
    const same = Math.max(0, from - Math.min(end.a, end.b));
    const slice = around.copy(content).slice(from, end.b + same);
    const step = new ReplaceStep(start + from, start + end.a + same, slice);
    if (tr.maybeStep(step).failed) return false;
  }
  tr.setSelection(Selection.near(tr.doc.resolve(start + place)));
  return true;
}

/** Of what lists stand in: the document, a cell or a quotation. */
export function depthAround($pos: ResolvedPos): number {
  let depth = $pos.depth - 1;
  while (isList($pos.node(depth)) || isItem($pos.node(depth))) depth -= 1;
  return depth;
}

/** An item that begins with a list has no text of its own: its list belongs to the item before. */
function joinLists(before: Fragment, after: Fragment, own?: "before" | "after"): Fragment {
  const [last, first] = [before.lastChild, after.firstChild];
  const isOne = isList(last)
    ? isList(first) && (own || first?.type === last?.type)
    : isItem(last) && isList(first?.firstChild);
  if (!last || !first || !isOne) return before.append(after);
  const joined = joinLists(last.content, first.content, own);
  return before
    .replaceChild(before.childCount - 1, (own === "after" ? first : last).copy(joined))
    .append(after.cut(first.nodeSize));
}

/** Where no item stands above them, the first ones of a list are no longer below one. */
function withoutItemAbove(content: Fragment): Fragment {
  const list = content.firstChild;
  const above = list?.firstChild;
  if (!list || !above || !isList(list) || !isList(above.firstChild)) return content;
  const others = content.cut(list.nodeSize);
  if (list.childCount === 1) return withoutItemAbove(above.content).append(others);
  const items = above.children.flatMap((block) =>
    isList(block) ? block.children : [above.copy(Fragment.from(block))],
  );
  const all = list.copy(Fragment.from([...items, ...list.children.slice(1)]));
  return withoutItemAbove(Fragment.from(all).append(others));
}

/** The first line with all that stands below it in its item, but for lists, and what is left. */
function takeLine(content: Fragment, isInItem = false): [Node[], Fragment] {
  const first = content.firstChild;
  if (!first || first.isTextblock) {
    const list = isInItem ? content.content.findIndex(isList) : 1;
    const end = list < 0 ? content.childCount : list;
    return [content.content.slice(0, end), Fragment.from(content.content.slice(end))];
  }
  if (!isWrapper(first)) return [[], content];
  const [line, rest] = takeLine(first.content, isItem(first));
  return [line, withoutEmpty(first, rest).append(content.cut(first.nodeSize))];
}

function editLastLine(content: Fragment, edit: (line: Node) => Node[]): Fragment {
  const last = content.lastChild!;
  if (!last.isTextblock && !isWrapper(last)) return content;
  const edited = last.isTextblock
    ? Fragment.from(edit(last))
    : withoutEmpty(last, editLastLine(last.content, edit));
  return content.cut(0, content.size - last.nodeSize).append(edited);
}

const withoutEmpty = (wrapper: Node, content: Fragment) =>
  content.size > 0 ? Fragment.from(wrapper.copy(content)) : content;

export function lastLine({ lastChild }: Fragment): Node | undefined {
  if (!lastChild || !isWrapper(lastChild)) return lastChild?.isTextblock ? lastChild : undefined;
  return lastLine(lastChild.content);
}

/** How many blocks begin or end around the text there. */
function depthOf(content: Fragment, side: "firstChild" | "lastChild"): number {
  const block = content[side]!;
  return 1 + (isWrapper(block) ? depthOf(block.content, side) : 0);
}

type Maybe = Node | null | undefined;
export const isList = (node: Maybe) => !!node?.type.spec.group?.includes("list");
const isItem = (node: Maybe) => node?.type.name === "listItem";
const isWrapper = (node: Node) => isList(node) || isItem(node) || node.type.name === "blockquote";
