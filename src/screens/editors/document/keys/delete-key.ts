// The Delete key at the end of a line joins the next one to it, also across the end of a list or
// quotation: the toolkit would first make an item of the next paragraph. An empty paragraph goes,
// but for the last one in its cell, item or document: the toolkit would go on in the text above.

import { Extension, type Editor } from "@tiptap/core";

export const DeleteKey = Extension.create({
  name: "deleteKey",
  priority: 200, // before the toolkit's keys for lists
  addKeyboardShortcuts() {
    const join = () => joinsNextLine(this.editor);
    return { Delete: join, "Mod-Delete": join }; // a letter, or a word
  },
});

function joinsNextLine({ state, commands }: Editor): boolean {
  const { empty, $from } = state.selection;
  const { parent, parentOffset, depth } = $from;
  if (!empty || !parent.isTextblock || parentOffset < parent.content.size) return false;
  if (parent.content.size > 0) return commands.joinTextblockForward();
  const isLast = depth > 0 && $from.indexAfter(-1) === $from.node(-1).childCount;
  if (isLast) commands.joinTextblockForward();
  return isLast;
}
