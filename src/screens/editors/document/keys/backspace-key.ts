// Backspace joins a paragraph between two lists to the line above, and the lists with it: as a rule
// it was one of their items, or began there with Enter. The toolkit would leave them two.

import { Extension, type Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Selection } from "@tiptap/pm/state";
import { isList, lastLine } from "../edits/join-lines";

export const BackspaceKey = Extension.create({
  name: "backspaceKey",
  addKeyboardShortcuts() {
    const join = () => joinLists(this.editor);
    return { Backspace: join, "Mod-Backspace": join }; // a letter, or a word
  },
});

function joinLists({ state, commands }: Editor): boolean {
  const { doc, selection } = state;
  const { empty, $from } = selection;
  const { parent, parentOffset } = $from;
  if (!empty || !parent.isTextblock || parentOffset > 0) return false;
  const start = $from.before();
  const { nodeBefore: above } = doc.resolve(start);
  const { nodeAfter: below } = doc.resolve($from.after());
  if (!above || !below || !isList(above) || !lastLine(above.content)) return false;
  if (above.type !== below.type || hasOwnNumber(below, above)) return false;
  const line = Selection.findFrom(doc.resolve(start), -1, true)!.to;
  return commands.command(({ tr }) => {
    tr.delete(start, $from.after()).join(start).insert(line, parent.content);
    tr.setSelection(Selection.near(tr.doc.resolve(line))).scrollIntoView();
    return true;
  });
}

/** Two halves of a list begin alike, or the second goes on with the numbers of the first. */
function hasOwnNumber({ attrs: { start } }: Node, { attrs, childCount }: Node): boolean {
  return start !== attrs.start && start !== attrs.start + childCount;
}
