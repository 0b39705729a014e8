import { Fragment, type Node, type NodeType } from "@tiptap/pm/model";
import { AllSelection, TextSelection, type Transaction } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import { canJoin } from "@tiptap/pm/transform";
import type { OpenDocument } from "../open-document";
import { kindsAround, selectionFormat } from "../selection/selection-format";
import { editText, type TextEdit } from "../tracking/text-edits";
import { edit } from "./edit";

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
        ({ tr }) => makeItems(tr, type) || takeItems(tr, type),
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
// stands in quotations or other lists is left to it.

/** What the cell then holds, where it has only paragraphs or one list of them. */
function toggled({ children }: Node, list: NodeType): readonly Node[] | undefined {
  const isText = ({ isTextblock }: Node) => isTextblock;
  if (children.every(isText)) return [listOf(children, list)];
  const { type, content, children: items } = children[0]!;
  const isList = children.length === 1 && type.spec.group?.includes("list");
  if (!isList || !items.every((item) => item.children.every(isText))) return undefined;
  return type === list ? items.flatMap((item) => item.children) : [list.create(null, content)];
}

function listOf(blocks: readonly Node[], list: NodeType): Node {
  const item = list.schema.nodes.listItem!;
  return list.create(
    null,
    blocks.map((block) => item.create(null, block)),
  );
}

/** Makes an item of each selected block. */
function makeItems(tr: Transaction, list: NodeType): boolean {
  const { selection, doc } = tr;
  const range = selection.$from.blockRange(selection.$to);
  const isText = selection instanceof TextSelection;
  if (!range || range.depth > 0 || !(isText || selection instanceof AllSelection)) return false;
  const { startIndex, endIndex, start, end } = range;
  const blocks = doc.children.slice(startIndex, endIndex);
  if (blocks.some(({ type }) => type.spec.group?.includes("list"))) return false;

  tr.replaceWith(start, end, listOf(blocks, list));
  // Each block has moved by the ends of the items before it, and by the starts around it.
  const moved = (pos: number) => pos + 2 * (doc.resolve(pos).index(0) - startIndex) + 2;
  tr.setSelection(
    isText
      ? TextSelection.create(tr.doc, moved(selection.anchor), moved(selection.head))
      : new AllSelection(tr.doc),
  );
  const listEnd = start + tr.doc.nodeAt(start)!.nodeSize;
  for (const side of [listEnd, start]) {
    const { nodeBefore, nodeAfter } = tr.doc.resolve(side);
    if (nodeBefore?.type === nodeAfter?.type && canJoin(tr.doc, side)) tr.join(side);
  }
  return true;
}

/** Leaves the blocks of several selected items, between what stays of their list. */
function takeItems(tr: Transaction, list: NodeType): boolean {
  const { doc } = tr;
  const isOneList = tr.selection instanceof AllSelection && doc.childCount === 1;
  const selection = isOneList
    ? TextSelection.between(doc.resolve(1), doc.resolve(doc.content.size - 1))
    : tr.selection;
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
