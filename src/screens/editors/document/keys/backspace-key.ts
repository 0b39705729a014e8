// Below a table the Backspace key stops, and only an empty line between it and other text goes. The
// toolkit would select all cells, or go on in the last one, and the next key take away what is there.

import { Extension, type Editor } from "@tiptap/core";

export const BackspaceKey = Extension.create({
  name: "backspaceKey",
  addKeyboardShortcuts() {
    const stay = () => staysBelowTable(this.editor);
    return { Backspace: stay, "Mod-Backspace": stay }; // a letter, or a word
  },
});

function staysBelowTable({ state, commands }: Editor): boolean {
  const { doc, selection } = state;
  const { empty, $from } = selection;
  if (!empty || !$from.parent.isTextblock || $from.parentOffset > 0) return false;
  if (doc.resolve($from.before()).nodeBefore?.type.name !== "table") return false;
  if (doc.resolve($from.after()).nodeAfter) commands.deleteCurrentNode(); // where it is empty
  return true;
}
