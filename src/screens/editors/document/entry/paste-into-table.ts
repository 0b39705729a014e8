// Cells pasted into a table. Where a merged cell is cut by them, the toolkit counts from
// the start of the document instead of the table, and puts the rest of it anywhere. So
// the table gets its cells as a document of its own, and then takes its place again.

import { Slice, type ResolvedPos } from "@tiptap/pm/model";
import { EditorState, Selection, type Transaction } from "@tiptap/pm/state";
import { CellSelection, handlePaste, isInTable, selectionCell } from "@tiptap/pm/tables";
import type { EditorView } from "@tiptap/pm/view";

/** Gives nothing when there are no cells to paste, or no table. */
export function pasteIntoTable(state: EditorState, slice: Slice): Transaction | undefined {
  if (!isInTable(state)) return undefined;
  const $cell = selectionCell(state);
  const table = $cell.node(-1);
  const start = $cell.start(-1);
  const { selection } = state;
  const inTable = (pos: number) => table.resolve(pos - start);
  const alone = EditorState.create({
    doc: table,
    selection:
      selection instanceof CellSelection
        ? new CellSelection(inTable(selection.$anchorCell.pos), inTable(selection.$headCell.pos))
        : Selection.near(inTable($cell.pos + 1)),
  });
  let pasted: Transaction | undefined;
  const view = { state: alone, dispatch: (tr: Transaction) => (pasted = tr) };
  handlePaste(view as unknown as EditorView, undefined as never, slice);
  if (!pasted) return undefined;

  const { doc, selection: cells } = pasted;
  const tr = state.tr.replace(start, start + table.content.size, new Slice(doc.content, 0, 0));
  // The toolkit selects the pasted cells, and the next letter would empty them.
  const last = cells instanceof CellSelection ? endOfCell(cells.$headCell) : cells.head;
  return tr.setSelection(Selection.near(tr.doc.resolve(start + last), -1));
}

function endOfCell({ pos, nodeAfter }: ResolvedPos): number {
  return pos + nodeAfter!.nodeSize - 1;
}
