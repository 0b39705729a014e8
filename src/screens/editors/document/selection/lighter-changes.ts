// Lets the browser forget what is selected before blocks come and go. It would move its
// selection along with each of them, which takes longer than to draw them.

import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";

export const LighterChanges = Extension.create({
  name: "lighterChanges",
  onBeforeCreate() {
    this.editor.on("beforeTransaction", ({ editor: { state, view }, nextState }) => {
      const { $from, $to } = state.selection;
      const isInOneBlock = $from.parent.isTextblock && $from.sameParent($to);
      if (isInOneBlock || hasSameBlocks(state.doc, nextState.doc)) return;
      // The toolkit selects anew what it has drawn, but only where the keyboard is.
      if (view.hasFocus() && !view.composing) getSelection()!.removeAllRanges();
    });
  },
});

function hasSameBlocks({ children: before }: Node, { children: after }: Node): boolean {
  return (
    before === after ||
    (before.length === after.length && before.every(({ type }, i) => type === after[i]!.type))
  );
}
