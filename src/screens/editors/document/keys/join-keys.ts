// Backspace at the beginning of a line and Delete at its end join it with the next one, as if the
// step between them were selected. The toolkit would move whole lines into lists and quotations or
// out of them, and select tables, which the next key would empty.

import { Extension, type Editor } from "@tiptap/core";
import { Selection, TextSelection } from "@tiptap/pm/state";
import { cellAround } from "@tiptap/pm/tables";

export const JoinKeys = Extension.create({
  name: "joinKeys",
  addKeyboardShortcuts() {
    const { editor } = this;
    const backspace = () => editor.commands.undoInputRule() || joinLines(editor, -1);
    const forwards = () => joinLines(editor, 1);
    return {
      Backspace: backspace,
      "Shift-Backspace": backspace, // behind a capital letter, the key may still be held
      "Mod-Backspace": backspace, // a word
      Delete: forwards,
      "Mod-Delete": forwards,
    };
  },
});

function joinLines(editor: Editor, direction: -1 | 1): boolean {
  const { state, commands } = editor;
  const { empty, $from: cursor } = state.selection;
  const { parent, parentOffset, pos } = cursor;
  const isBackwards = direction < 0;
  const end = isBackwards ? 0 : parent.content.size;
  if (!empty || !parent.isTextblock || parentOffset !== end) return false;
  // The first line leaves its list, and the toolkit takes it out of a quotation.
  if (isBackwards && cursor.index(-1) === 0)
    return cursor.node(-1).type.name === "listItem" && commands.liftListItem("listItem");

  const edge = isBackwards ? cursor.before() : cursor.after();
  const next = Selection.findFrom(state.doc.resolve(edge), direction);
  if (!next || cellAround(next.$from)?.pos !== cellAround(cursor)?.pos) {
    // A table stays. Beside it only a line without text goes, where another block follows.
    if (state.doc.resolve(cursor.after()).nodeAfter) commands.deleteCurrentNode();
    return true;
  }
  // Beside an empty line, the toolkit selects a page break or picture.
  if (!(next instanceof TextSelection)) return parent.childCount > 0 && commands.deleteRange(next);
  const step = { from: pos, to: next.head };
  return editor.chain().setTextSelection(step).deleteSelection().run();
}
