// Letters that an input method composes. The browser would join the paragraphs that they
// replace, and deleted text that came back next to them would break the composition. So what
// they replace is deleted before it begins, and the marks of its own give the cursor a place
// outside the text around it.

import { TextSelection, type EditorState, type Transaction } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import type { EditorView } from "@tiptap/pm/view";
import { deleteLines } from "../edits/join-lines";
import { behindHiddenText } from "./hidden-text";

/** Of the toolkit's view, but not among its types. */
type ViewInternals = {
  domObserver: { flush(): void };
  input: { compositionID: number };
};

const letter = "\u2060"; // that nobody writes

export function prepareComposition(view: EditorView): void {
  const { domObserver, input } = view as unknown as ViewInternals;
  domObserver.flush(); // the selection may be a moment old
  leaveCells(view);
  const { selection, storedMarks } = view.state;
  const { $from, $to, empty } = selection;
  const marks = storedMarks ?? (empty ? $from.marks() : $from.marksAcross($to)) ?? [];
  // The history joins edits of one composition, so that one undo takes back both. This is
  // the number that the next one will have.
  const tr = empty
    ? view.state.tr
    : makeRoom(view.state).setMeta("composition", input.compositionID);
  view.dispatch(tr.setStoredMarks(marks));
  if (!view.state.selection.empty) {
    // It was refused, but the browser would still replace the selection. Without the
    // keyboard in the text, the composition ends.
    view.dom.blur();
    setTimeout(() => view.focus());
    return;
  }
  // The browser loses a composition right before hidden text.
  const $cursor = behindHiddenText(view.state);
  if ($cursor.pos === view.state.selection.from) return;
  view.dispatch(view.state.tr.setSelection(new TextSelection($cursor)).setStoredMarks(marks));
}

/**
 * Only the text of the last selected cell gives way. The browser would take the cell behind them for
 * a part of the selection, and write the first letter twice.
 */
function leaveCells({ state: { doc, selection, tr }, dispatch }: EditorView): void {
  if (!(selection instanceof CellSelection)) return;
  const { pos, nodeAfter } = selection.$headCell;
  const end = doc.resolve(pos + nodeAfter!.nodeSize);
  dispatch(tr.setSelection(TextSelection.between(doc.resolve(pos), end)));
}

/** The selection gives way as it does to a letter, and the cursor stands where that would. */
function makeRoom(state: EditorState): Transaction {
  const lines = state.tr;
  if (deleteLines(lines)) return lines;
  const tr = state.tr.insertText(letter);
  const { nodeBefore, pos } = tr.selection.$from;
  const isBehindLetter = nodeBefore?.text?.endsWith(letter);
  return isBehindLetter ? tr.delete(pos - 1, pos) : state.tr.deleteSelection();
}
