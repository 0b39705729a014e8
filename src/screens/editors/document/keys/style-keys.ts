// Ctrl+Alt and a digit choose a style, as the ribbon does: 0 is text, and so is a heading that is
// chosen once more.

import { Extension } from "@tiptap/core";
import { setParagraphStyle } from "../edits/set-paragraph-style";
import { selectionFormat } from "../selection/selection-format";

export const StyleKeys = Extension.create({
  name: "styleKeys",
  addKeyboardShortcuts() {
    const { editor } = this;
    const choose = (level: number) => () => {
      const isChosen = selectionFormat(editor.state).headingLevel === level;
      setParagraphStyle({ editor }, isChosen ? 0 : level);
      return true;
    };
    return Object.fromEntries(
      Array.from({ length: 7 }, (_, level) => [`Mod-Alt-${level}`, choose(level)]),
    );
  },
});
