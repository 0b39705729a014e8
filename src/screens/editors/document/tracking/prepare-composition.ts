// Letters that an input method composes while changes are tracked. Deleted text that came
// back next to them would break the composition. So what they replace is deleted before it
// begins, and the marks of its own give the cursor a place outside the text around it.

import { TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { behindHiddenText } from "./hidden-text";

/** Of the toolkit's view, but not among its types. */
type ViewInternals = {
  domObserver: { flush(): void };
  input: { compositionID: number };
};

export function prepareComposition(view: EditorView): void {
  const { domObserver, input } = view as unknown as ViewInternals;
  domObserver.flush(); // the selection may be a moment old
  const { selection, storedMarks, tr } = view.state;
  const { $from, $to, empty } = selection;
  const marks = storedMarks ?? (empty ? $from.marks() : $from.marksAcross($to)) ?? [];
  // The history joins edits of one composition, so that one undo takes back both. This is
  // the number that the next one will have.
  if (!empty) tr.deleteSelection().setMeta("composition", input.compositionID);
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
