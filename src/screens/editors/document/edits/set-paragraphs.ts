// Gives all selected paragraphs, headings and program texts the same settings. It is one
// step, however many there are: a step for each takes seconds in a long document.

import type { Editor } from "@tiptap/core";
import { Fragment, type Attrs, type Node } from "@tiptap/pm/model";

type Range = { from: number; to: number };

export function setParagraphs({ state, view }: Editor, attrs: Attrs): void {
  const { selection, tr } = state;
  for (const { $from, $to } of selection.ranges) {
    const range = $from.blockRange($to);
    if (!range) continue;
    const { parent, startIndex, endIndex, start, end } = range;
    const before = parent.children.slice(startIndex, endIndex);
    let pos = start;
    const after = before.map((block) => {
      const changed = withSettings(block, pos, { from: $from.pos, to: $to.pos }, attrs);
      pos += block.nodeSize;
      return changed;
    });
    // Sizes stay, so the positions of other ranges do too.
    if (after.some((block, i) => block !== before[i])) tr.replaceWith(start, end, after);
  }
  view.dispatch(tr.setSelection(selection.getBookmark().resolve(tr.doc)));
}

/** The node itself where nothing in it changes. */
function withSettings(node: Node, pos: number, selected: Range, attrs: Attrs): Node {
  if (node.isLeaf || pos + node.nodeSize <= selected.from || pos >= selected.to) return node;
  if (node.isTextblock)
    return node.type.create({ ...node.attrs, ...attrs }, node.content, node.marks);
  const content: Node[] = [];
  node.forEach((child, offset) =>
    content.push(withSettings(child, pos + 1 + offset, selected, attrs)),
  );
  return node.copy(Fragment.from(content));
}
