// The Delete key in an empty paragraph takes it away. Where it is all that stands in its cell,
// item or document, the toolkit would put a plain one in its place and leave the cell.

import { Extension, type Editor } from "@tiptap/core";

export const DeleteKey = Extension.create({
  name: "deleteKey",
  addKeyboardShortcuts() {
    const stay = () => staysInEmptyText(this.editor);
    return { Delete: stay, "Mod-Delete": stay }; // a letter, or a word
  },
});

function staysInEmptyText({ state, commands }: Editor): boolean {
  const { empty, $from } = state.selection;
  const isAlone = $from.depth > 0 && $from.node(-1).childCount === 1;
  if (!empty || !$from.parent.isTextblock || $from.parent.content.size > 0 || !isAlone)
    return false;
  commands.joinTextblockForward();
  return true;
}
