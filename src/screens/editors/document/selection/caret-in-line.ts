// After a click or at the beginning of work, the browser has its caret before the first line rather
// than in it. A picture put there would come behind the caret, and the next words above the
// picture. So the caret is set anew where the toolkit, for which both places are one, leaves it.

import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

export const CaretInLine = Extension.create({
  name: "caretInLine",
  addProseMirrorPlugins: () => [
    new Plugin({
      view: () => ({
        update(view, before) {
          if (view.state.doc !== before.doc && isAtStartOfLine(view)) setCaretAnew();
        },
      }),
    }),
  ],
});

function isAtStartOfLine(view: EditorView): boolean {
  const { empty, $head } = view.state.selection;
  const isInLine = empty && $head.parent.isTextblock && $head.parentOffset === 0;
  return isInLine && !view.composing && view.hasFocus();
}

function setCaretAnew() {
  const caret = getSelection()!;
  caret.collapse(caret.focusNode, caret.focusOffset);
}
