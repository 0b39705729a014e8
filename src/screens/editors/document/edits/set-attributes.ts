import type { Attrs } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";

/**
 * Sets those that differ, on the node at this position. The node stays where it is for
 * whatever holds on to it: the selection, the undo history.
 */
export function setAttributes(tr: Transaction, pos: number, attrs: Attrs): Transaction {
  const { attrs: before } = tr.doc.nodeAt(pos)!;
  for (const [name, value] of Object.entries(attrs))
    if (value !== before[name]) tr.setNodeAttribute(pos, name, value);
  return tr;
}
