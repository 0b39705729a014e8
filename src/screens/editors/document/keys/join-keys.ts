// Backspace at the beginning of a line and Delete at its end join it with the next one, as if the
// step between them were selected. The toolkit would move whole lines into lists and quotations or
// out of them, and select tables, which the next key would empty.

import { Extension, type Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Selection, TextSelection } from "@tiptap/pm/state";
import { cellAround } from "@tiptap/pm/tables";
import { hiddenMark, isHidden } from "../tracking/hidden-text";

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
  const { parent, pos } = cursor;
  const isBackwards = direction < 0;
  const end = isBackwards ? cursor.start() : cursor.end();
  if (!empty || !parent.isTextblock || !isBesideEnd(state.doc, pos, end)) return false;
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
  const step = { from: end, to: next.head };
  return editor.chain().setTextSelection(step).deleteSelection().run();
}

/** Between them is nothing, or text that the review display hides. It stays in the line. */
function isBesideEnd(doc: Node, pos: number, end: number): boolean {
  const hidden = hiddenMark(doc);
  return doc
    .slice(Math.min(pos, end), Math.max(pos, end))
    .content.content.every((text) => isHidden(text, hidden));
}
