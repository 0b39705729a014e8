// Shift with an arrow key selects line by line. A page break, a picture or the like has no line, and
// the browser would take it along with a part of the next one. So the selection ends before it first.

import { Extension, type Editor } from "@tiptap/core";
import { Selection, TextSelection } from "@tiptap/pm/state";

export const SelectLines = Extension.create({
  name: "selectLines",
  addKeyboardShortcuts() {
    const { editor } = this;
    return {
      "Shift-ArrowUp": () => selectLine(editor, "up"),
      "Shift-ArrowDown": () => selectLine(editor, "down"),
    };
  },
});

function selectLine({ state, view }: Editor, direction: "up" | "down"): boolean {
  const { doc, selection, tr } = state;
  const { $anchor, $head, head } = selection;
  if (!(selection instanceof TextSelection) || !view.endOfTextblock(direction)) return false;
  const isUp = direction === "up";
  const $beside = doc.resolve(isUp ? $head.before() : $head.after());
  if (!(isUp ? $beside.nodeBefore : $beside.nodeAfter)?.isAtom) return false;
  const edge = isUp ? $head.start() : $head.end();
  const next = isUp ? null : Selection.findFrom($beside, 1, true);
  const $end = head === edge ? next?.$head : doc.resolve(edge);
  if (!$end) return false; // from the start of a line, the browser finds that of the one above
  view.dispatch(tr.setSelection(new TextSelection($anchor, $end)).scrollIntoView());
  return true;
}
