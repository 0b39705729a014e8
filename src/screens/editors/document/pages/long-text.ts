// In a long text, blocks out of sight are not laid out. Its element says so before the blocks
// come into it: browsers take seconds to leave thousands alone that they have laid out.

import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, type EditorState } from "@tiptap/pm/state";

/** Blocks from which on it pays. */
const longText = 1000;

const isLongText = ({ childCount }: Node) => childCount >= longText;

export const LongText = Extension.create({
  name: "longText",
  addProseMirrorPlugins() {
    const attributes = ({ doc }: EditorState) => ({ class: isLongText(doc) ? "long" : "" });
    return [new Plugin({ props: { attributes } })];
  },
});

/** For text that was laid out and no longer has to be: the browser forgets it for a moment. */
export function forgetLayout(text: HTMLElement): void {
  text.style.display = "none";
  void getComputedStyle(text).display; // from here on it has
  text.style.display = "";
}
