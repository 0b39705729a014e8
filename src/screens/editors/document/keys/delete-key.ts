// The Delete key at the end of a line draws up the text of the next one, as if the step between
// them were selected. The toolkit would turn that line into an item, or an item into a paragraph.

import { Extension, type Editor } from "@tiptap/core";
import { Selection, TextSelection } from "@tiptap/pm/state";
import { cellAround } from "@tiptap/pm/tables";

export const DeleteKey = Extension.create({
  name: "deleteKey",
  addKeyboardShortcuts() {
    const draw = () => staysInEmptyText(this.editor) || drawUpNextLine(this.editor);
    return { Delete: draw, "Mod-Delete": draw }; // a letter, or a word
  },
});

/**
 * In an empty paragraph the key takes it away. Where it is the last in its cell, item or
 * document, the toolkit would leave it for the text above.
 */
function staysInEmptyText({ state, commands }: Editor): boolean {
  const { empty, $from } = state.selection;
  const isLast = $from.depth > 0 && $from.indexAfter(-1) === $from.node(-1).childCount;
  if (!empty || !$from.parent.isTextblock || $from.parent.content.size > 0 || !isLast) return false;
  commands.joinTextblockForward();
  return true;
}

function drawUpNextLine(editor: Editor): boolean {
  const { doc, selection } = editor.state;
  const { empty, $from } = selection;
  const { parent, parentOffset, pos } = $from;
  const isAtEnd = parent.isTextblock && parentOffset > 0 && parentOffset === parent.content.size;
  const next = empty && isAtEnd && Selection.findFrom(doc.resolve($from.after()), 1);
  if (!next) return false;
  if (cellAround(next.$from)?.pos !== cellAround($from)?.pos) return true; // a table stays
  if (!(next instanceof TextSelection)) return false;
  return editor.chain().setTextSelection({ from: pos, to: next.from }).deleteSelection().run();
}
