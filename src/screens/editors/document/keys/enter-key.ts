// Enter over text of several blocks. The toolkit deletes and splits at once, and fails
// where something else than the first block is left at its place.

import { Extension, type Editor } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";

export const EnterKey = Extension.create({
  name: "enterKey",
  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) => splitAfterDeleting(editor),
  }),
});

function splitAfterDeleting(editor: Editor): boolean {
  const { selection } = editor.state;
  if (!(selection instanceof TextSelection) || selection.$from.sameParent(selection.$to))
    return false;
  return editor.chain().deleteSelection().splitBlock().run();
}
