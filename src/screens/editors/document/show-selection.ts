// Brings the selected text into sight. Paragraphs out of sight are not laid out, so where
// their text will stand is only known once they are near.

import type { EditorView } from "@tiptap/pm/view";

/** Text that is already near the middle stays where it is. Gives the range on the page. */
export function showSelection(view: EditorView): Range {
  const { from, to } = view.state.selection;
  const range = document.createRange();
  const [start, end] = [view.domAtPos(from, 1), view.domAtPos(to, -1)];
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);

  const scrolled = view.dom.closest(".document-scroll");
  if (!scrolled) return range;
  const element = start.node instanceof Element ? start.node : start.node.parentElement!;
  element.scrollIntoView({ block: "nearest" });
  const middle = (box: DOMRect) => box.top + box.height / 2;
  const away = middle(range.getBoundingClientRect()) - middle(scrolled.getBoundingClientRect());
  if (Math.abs(away) > scrolled.clientHeight / 3) scrolled.scrollBy({ top: away });
  return range;
}
