// Lets the browser forget what is selected before blocks come and go. It would move its
// selection along with each of them, which takes longer than to draw them.

import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import type { Selection } from "@tiptap/pm/state";

export const LighterChanges = Extension.create({
  name: "lighterChanges",
  onBeforeCreate() {
    this.editor.on("beforeTransaction", ({ editor: { state, view }, nextState }) => {
      const isShort = isInOneBlock(state.selection) && isInOneBlock(nextState.selection);
      if (isShort || hasSameBlocks(state.doc, nextState.doc)) return;
      // The toolkit selects anew what it has drawn, but only where the keyboard is.
      if (view.hasFocus() && !view.composing) getSelection()!.removeAllRanges();
    });
  },
});

function isInOneBlock({ $from, $to }: Selection): boolean {
  return $from.parent.isTextblock && $from.sameParent($to);
}

function hasSameBlocks({ children: before }: Node, { children: after }: Node): boolean {
  return (
    before === after ||
    (before.length === after.length && before.every(({ type }, i) => type === after[i]!.type))
  );
}
