// The arrow keys stop on notes, citations, pictures and page breaks. What is typed there goes
// beside them: only Delete takes them away.

import { Extension } from "@tiptap/core";
import { createParagraphNear } from "@tiptap/pm/commands";
import { NodeSelection, Plugin, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { typeText } from "../edits/type-text";

export const TypeBehind = Extension.create({
  name: "typeBehind",
  priority: 1001, // tracked changes write in place of whatever is selected
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput(view, from, _to, text) {
          const isTyped = from === view.state.selection.from; // and corrects no word
          if (!isTyped || !goBehind(view)) return false;
          typeText(view, text);
          return true;
        },
        handleDOMEvents: { compositionstart: (view) => void goBehind(view) },
      },
    }),
  ],
});

/** Tells whether something without text was selected. A new paragraph may be refused. */
function goBehind({ state, dispatch }: EditorView): boolean {
  const { doc, selection, tr } = state;
  if (!(selection instanceof NodeSelection) || !selection.node.isAtom) return false;
  if (selection.node.isInline)
    dispatch(tr.setSelection(TextSelection.create(doc, selection.to)).scrollIntoView());
  else createParagraphNear(state, dispatch);
  return true;
}
