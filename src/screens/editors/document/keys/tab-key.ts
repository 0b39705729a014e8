// The Tab key writes a tab. By itself the browser would leave the text, and what is typed
// next would be lost. Lists and tables have a use of their own for the key and come first.
// Several selected paragraphs stay as they are. Shift+Tab does nothing, and F6 leads out of the text.

import { Extension } from "@tiptap/core";
import { typeText } from "../edits/type-text";

export const TabKey = Extension.create({
  name: "tabKey",
  priority: 10,
  addKeyboardShortcuts() {
    const { view } = this.editor;
    return {
      Tab() {
        const { $from, $to } = view.state.selection;
        if ($from.sameParent($to)) typeText(view, "\t");
        return true;
      },
      "Shift-Tab": () => true,
    };
  },
});
