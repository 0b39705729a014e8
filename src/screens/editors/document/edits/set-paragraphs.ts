// Changes all selected paragraphs, headings and program texts. It is one step, however many
// there are: a step for each takes seconds in a long document.

import type { Editor } from "@tiptap/core";
import { Fragment, type Attrs, type Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { exchangeBlocks } from "../tracking/text-edits";

type Range = { from: number; to: number };
type Change = (block: Node) => Node;

/** Gives them the same settings. */
export function setParagraphs({ state, view }: Editor, attrs: Attrs): void {
  const changed = (block: Node) =>
    block.type.create({ ...block.attrs, ...attrs }, block.content, block.marks);
  view.dispatch(changeParagraphs(state.tr, changed));
}

/** `change` gives a block of the same length, or the same one where nothing is to change. */
export function changeParagraphs(tr: Transaction, change: Change): Transaction {
  const { selection } = tr;
  for (const { $from, $to } of selection.ranges) {
    const range = $from.blockRange($to);
    if (!range) continue;
    const { parent, startIndex, endIndex, start } = range;
    const before = parent.children.slice(startIndex, endIndex);
    let pos = start;
    const after = before.map((block) => {
      const changed = withChange(block, pos, { from: $from.pos, to: $to.pos }, change);
      pos += block.nodeSize;
      return changed;
    });
    if (after.some((block, i) => block !== before[i])) exchangeBlocks(tr, start, after);
  }
  return tr;
}

/** The node itself where nothing in it changes. */
function withChange(node: Node, pos: number, selected: Range, change: Change): Node {
  if (node.isLeaf || pos + node.nodeSize <= selected.from || pos >= selected.to) return node;
  if (node.isTextblock) return change(node);
  const content: Node[] = [];
  node.forEach((child, offset) =>
    content.push(withChange(child, pos + 1 + offset, selected, change)),
  );
  return node.copy(Fragment.from(content));
}
