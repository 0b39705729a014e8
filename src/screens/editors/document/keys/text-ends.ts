// The keys that lead to the start and the end of the text. The browser's own do nothing
// where a block without text stands there, such as contents or a bibliography, and stop
// before the last paragraph of a long document, which is not laid out.

import { Extension, type Editor } from "@tiptap/core";
import { GapCursor } from "@tiptap/pm/gapcursor";
import type { Node } from "@tiptap/pm/model";
import { AllSelection, NodeSelection, Selection, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

type End = "start" | "end";

export const TextEnds = Extension.create({
  name: "textEnds",
  addKeyboardShortcuts() {
    const { editor } = this;
    const leave = (end: End) => () =>
      editor.state.selection instanceof AllSelection && goTo(editor, end);
    return {
      "Ctrl-Home": () => goTo(editor, "start"),
      "Ctrl-End": () => goTo(editor, "end"),
      "Ctrl-Shift-Home": () => selectTo(editor, "start"),
      "Ctrl-Shift-End": () => selectTo(editor, "end"),
      ArrowLeft: leave("start"),
      ArrowUp: leave("start"),
      Home: leave("start"),
      ArrowRight: leave("end"),
      ArrowDown: leave("end"),
      End: leave("end"),
    };
  },
});

/** Beside a block without text, not on it: there Delete would take it away. */
function endOf(doc: Node, end: End): Selection {
  const found = end === "start" ? Selection.atStart(doc) : Selection.atEnd(doc);
  if (!(found instanceof NodeSelection)) return found;
  return new GapCursor(end === "start" ? found.$from : found.$to);
}

function goTo(editor: Editor, end: End): true {
  return select(editor, endOf(editor.state.doc, end), end);
}

function selectTo(editor: Editor, end: End): true {
  const { doc, selection } = editor.state;
  const $end = doc.resolve(end === "start" ? 0 : doc.content.size);
  return select(editor, TextSelection.between(selection.$anchor, $end), end);
}

function select({ state, view }: Editor, selection: Selection, end: End): true {
  view.dispatch(state.tr.setSelection(selection));
  scrollTo(view, end);
  return true;
}

/** What comes near is laid out a frame later, and may move the end further away. */
function scrollTo(view: EditorView, end: End, frames = 4): void {
  view.dom.scrollIntoView({ block: end });
  if (frames > 0) requestAnimationFrame(() => scrollTo(view, end, frames - 1));
}
