// The up and down keys stay in their column of a table also where text is selected, as
// after Tab. The toolkit looks after a caret only; the browser would go on to the next
// cell as they are read.

import { Extension, type Editor } from "@tiptap/core";
import { Selection, TextSelection } from "@tiptap/pm/state";
import { isInTable } from "@tiptap/pm/tables";

export const CellArrows = Extension.create({
  name: "cellArrows",
  addKeyboardShortcuts() {
    const { editor } = this;
    return {
      ArrowUp: () => collapse(editor, "from"),
      ArrowDown: () => collapse(editor, "to"),
    };
  },
});

function collapse({ state, view }: Editor, side: "from" | "to"): false {
  const { selection } = state;
  if (selection instanceof TextSelection && !selection.empty && isInTable(state)) {
    const $caret = side === "from" ? selection.$from : selection.$to;
    view.dispatch(state.tr.setSelection(Selection.near($caret)));
  }
  return false; // the key itself goes on
}
