import { Fragment, type Node, type NodeType } from "@tiptap/pm/model";
import { AllSelection, TextSelection, type Selection, type Transaction } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import { canJoin } from "@tiptap/pm/transform";
import type { OpenDocument } from "../open-document";
import { kindsAround, selectionFormat } from "../selection/selection-format";
import { editText, type TextEdit } from "../tracking/text-edits";
import { edit } from "./edit";
import { isList } from "./join-lines";

type List = "bulletList" | "orderedList";

/**
 * Makes a list of the selected paragraphs, or takes it away. Each selected cell gets a
 * list of its own, where the toolkit's command reaches only one of them.
 */
export function toggleList(document: OpenDocument, list: List): void {
  const { state } = document.editor;
  const { selection } = state;
  const type = state.schema.nodes[list]!;
  const toggle = list === "bulletList" ? "toggleBulletList" : "toggleOrderedList";
  if (!(selection instanceof CellSelection))
    return void edit(document)
      .first([
        ({ tr }) => takeItems(tr, type) || makeItems(tr, type),
        ({ commands }) => commands[toggle](),
      ])
      .run();

  const wasList = selectionFormat(state).around.has(list);
  const chain = edit(document);
  const edits: TextEdit[] = [];
  // From the last cell on, so that the places of the others stay.
  for (const { $from, $to } of selection.ranges.toSorted((a, b) => b.$from.pos - a.$from.pos)) {
    const text = TextSelection.between($from, $to);
    if (kindsAround(text.$from).includes(list) !== wasList) continue;
    const content = toggled($from.parent, type);
    if (content) edits.unshift({ from: $from.pos, to: $to.pos, content });
    else chain.command(({ tr }) => !!tr.setSelection(text.getBookmark().resolve(tr.doc)))[toggle]();
  }
  const cells = selection.getBookmark();
  chain
    .command(({ tr }) => {
      const moved = (pos: number) => tr.mapping.map(pos);
      editText(
        tr,
        edits.map((each) => ({ ...each, from: moved(each.from), to: moved(each.to) })),
      );
      return !!tr.setSelection(cells.map(tr.mapping).resolve(tr.doc));
    })
    .run();
}

// The toolkit makes and takes away items one by one, which takes seconds for thousands. What
// stands in other lists is left to it.

/** What the cell then holds, where it has no lists and quotations, or one list of paragraphs. */
function toggled({ children }: Node, list: NodeType): readonly Node[] | undefined {
  const isText = ({ isTextblock }: Node) => isTextblock;
  if (!children.some((block) => isList(block) || isQuotation(block))) return inList(children, list);
  const { type, content, children: items } = children[0]!;
  const isOneList = children.length === 1 && isList(children[0]!);
  if (!isOneList || !items.every((item) => item.children.every(isText))) return undefined;
  return type === list ? items.flatMap((item) => item.children) : [list.create(null, content)];
}

const isQuotation = ({ type }: Node) => type.name === "blockquote";
const hasOwnItem = (block: Node) => block.isTextblock || isQuotation(block) || isList(block);

/**
 * Each text becomes an item. Page breaks, tables and pictures get no number of their own: they
 * join the item before them, or stay in front of the list.
 */
function inList(blocks: readonly Node[], list: NodeType): readonly Node[] {
  const first = blocks.findIndex(hasOwnItem);
  if (first < 0) return blocks;
  const items: Node[][] = [];
  for (const block of blocks.slice(first))
    if (hasOwnItem(block)) items.push([block]);
    else items.at(-1)!.push(block);
  const item = list.schema.nodes.listItem!;
  return [
    ...blocks.slice(0, first),
    list.create(
      null,
      items.map((content) => item.create(null, content)),
    ),
  ];
}

/** Makes items of the selected blocks, unless they stand in a list already. */
function makeItems(tr: Transaction, list: NodeType): boolean {
  const { selection, doc, storedMarks } = tr;
  const { $from, $to } = selection;
  const range = $from.blockRange($to);
  const isText = selection instanceof TextSelection;
  if (!range || !(isText || selection instanceof AllSelection)) return false;
  const { parent, depth, startIndex, endIndex, start, end } = range;
  const blocks = parent.children.slice(startIndex, endIndex);
  const around = Array.from({ length: depth + 1 }, (_, i) => $from.node(i));
  if (around.some(isList) || !blocks.some(hasOwnItem)) return false;

  const listed = inList(blocks, list);
  tr.replaceWith(start, end, listed);
  // Each block has moved by the start of the list, and by the ends and starts of items before it.
  const moved = (pos: number) => {
    const before = blocks.slice(0, doc.resolve(pos).index(depth) - startIndex + 1);
    return pos + 2 * before.filter(hasOwnItem).length;
  };
  tr.setSelection(
    isText
      ? TextSelection.create(tr.doc, moved(selection.anchor), moved(selection.head))
      : new AllSelection(tr.doc),
  );
  const listEnd = start + Fragment.from(listed).size;
  for (const side of [listEnd, listEnd - listed.at(-1)!.nodeSize]) {
    const { nodeBefore, nodeAfter } = tr.doc.resolve(side);
    if (nodeBefore?.type === nodeAfter?.type && canJoin(tr.doc, side)) tr.join(side);
  }
  tr.setStoredMarks(storedMarks);
  return true;
}

/** Leaves the blocks of several selected items, between what stays of their list. */
function takeItems(tr: Transaction, list: NodeType): boolean {
  const { doc } = tr;
  const selection = withinList(tr.selection);
  const range = selection.$from.blockRange(selection.$to);
  if (!(selection instanceof TextSelection) || range?.depth !== 1 || range.parent.type !== list)
    return false;

  const { parent, startIndex, endIndex, start } = range;
  const items = parent.children;
  const rest = (from: number, to?: number) => {
    const others = items.slice(from, to);
    return others.length > 0 ? [parent.copy(Fragment.from(others))] : [];
  };
  const blocks = items.slice(startIndex, endIndex).flatMap(({ children }) => children);
  const place = selection.$from.before(1);
  tr.replaceWith(place, place + parent.nodeSize, [
    ...rest(0, startIndex),
    ...blocks,
    ...rest(endIndex),
  ]);
  // The list ends before the first block, or no longer begins there.
  const first = start + (startIndex > 0 ? 1 : -1);
  const moved = (pos: number) =>
    first + pos - start - 2 * (doc.resolve(pos).index(1) - startIndex) - 1;
  tr.setSelection(TextSelection.create(tr.doc, moved(selection.anchor), moved(selection.head)));
  return true;
}

/** Around the only text that is selected there may be tables and page breaks. */
function withinList(selection: Selection): Selection {
  const range = selection.$from.blockRange(selection.$to);
  const blocks = range?.parent.children.slice(range.startIndex, range.endIndex) ?? [];
  const [list, ...others] = blocks.filter(hasOwnItem);
  if (!range || !list || !isList(list) || others.length > 0) return selection;
  const before = Fragment.from(blocks.slice(0, blocks.indexOf(list))).size;
  const start = range.start + before;
  const doc = selection.$from.doc;
  return TextSelection.between(doc.resolve(start + 1), doc.resolve(start + list.nodeSize - 1));
}
