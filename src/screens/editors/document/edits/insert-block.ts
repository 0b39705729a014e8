// Blocks put at the selection. Behind them there is always a line to write on, also at
// the end of the document.

import type { Editor } from "@tiptap/core";
import { createTable } from "@tiptap/extension-table";
import { GapCursor } from "@tiptap/pm/gapcursor";
import type { Attrs, Node } from "@tiptap/pm/model";
import { Selection, type Transaction } from "@tiptap/pm/state";
import type { TableAttributes } from "../../../../documents/model/rich-document";

/** Writing goes on behind it, on a new line in the same font. */
export function insertBlock(editor: Editor, type: string, attrs?: Attrs): void {
  const block = editor.schema.nodes[type]!.create(attrs);
  const { storedMarks, selection } = editor.state;
  const marks = storedMarks ?? selection.$from.marks();
  insert(editor, block, (tr, pos) => {
    tr.setSelection(selectionBehind(tr, pos + block.nodeSize));
    if (tr.selection.$from.parent.childCount === 0) tr.ensureMarks(marks);
  });
}

/** Its first row is a heading. Writing goes on in its first cell. */
export function insertTable(
  editor: Editor,
  rows: number,
  columns: number,
  attrs: TableAttributes,
): void {
  const { type, content } = createTable(editor.schema, rows, columns, true);
  const table = type.create(attrs, content);
  insert(editor, table, (tr, pos) => tr.setSelection(Selection.near(tr.doc.resolve(pos))));
}

function insert(
  { state, view }: Editor,
  block: Node,
  goOn: (tr: Transaction, pos: number) => void,
) {
  const tr = state.tr.replaceSelectionWith(block, false);
  const pos = positionOf(tr.doc, block);
  keepLineBehind(tr, pos + block.nodeSize);
  goOn(tr, pos);
  view.focus();
  view.dispatch(tr.scrollIntoView().setMeta("uiEvent", "command"));
}

/** For the block that ends there. */
export function keepLineBehind(tr: Transaction, end: number): void {
  const { nodeAfter, parent } = tr.doc.resolve(end);
  if (!nodeAfter) tr.insert(end, parent.type.schema.nodes.paragraph!.create());
}

/** Before a picture, table or the like, the next letter begins a paragraph between them. */
export function selectionBehind(tr: Transaction, end: number): Selection {
  const $end = tr.doc.resolve(end);
  const { isAtom, type } = $end.nodeAfter!;
  return isAtom || type.spec.isolating ? new GapCursor($end) : Selection.near($end);
}

function positionOf(doc: Node, block: Node): number {
  let found = 0;
  doc.descendants((node, pos) => {
    if (node === block) found = pos;
    return !node.isTextblock;
  });
  return found;
}
