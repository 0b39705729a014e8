// The keys that lead to the start and the end of the text. The browser's own do nothing
// where a block without text stands there, such as contents or a bibliography.

import { Extension, type Editor } from "@tiptap/core";
import { GapCursor } from "@tiptap/pm/gapcursor";
import type { Node } from "@tiptap/pm/model";
import { AllSelection, NodeSelection, Selection, TextSelection } from "@tiptap/pm/state";
import { showSelection } from "./show-selection";

type End = "start" | "end";

export const TextEnds = Extension.create({
  name: "textEnds",
  addKeyboardShortcuts() {
    const { editor } = this;
    const leave = (end: End) => () =>
      editor.state.selection instanceof AllSelection &&
      select(editor, endOf(editor.state.doc, end));
    return {
      "Ctrl-Home": () => select(editor, endOf(editor.state.doc, "start")),
      "Ctrl-End": () => select(editor, endOf(editor.state.doc, "end")),
      "Ctrl-Shift-Home": () => select(editor, selectionUpTo(editor, "start")),
      "Ctrl-Shift-End": () => select(editor, selectionUpTo(editor, "end")),
      ArrowLeft: leave("start"),
      ArrowUp: leave("start"),
      Home: leave("start"),
      ArrowRight: leave("end"),
      ArrowDown: leave("end"),
      End: leave("end"),
    };
  },
});

/** Beside a block without text, not on it: there a letter would replace it. */
function endOf(doc: Node, end: End): Selection {
  const found = end === "start" ? Selection.atStart(doc) : Selection.atEnd(doc);
  if (!(found instanceof NodeSelection)) return found;
  return new GapCursor(end === "start" ? found.$from : found.$to);
}

function selectionUpTo({ state: { doc, selection } }: Editor, end: End): Selection {
  return TextSelection.between(
    selection.$anchor,
    doc.resolve(end === "start" ? 0 : doc.content.size),
  );
}

function select({ state, view }: Editor, selection: Selection): true {
  view.dispatch(state.tr.setSelection(selection));
  showSelection(view);
  return true;
}
