// Marks the found text on the page. The browser paints a selection only where the
// keyboard is, and that is in the dialog.

import type { EditorView } from "@tiptap/pm/view";

const name = "found-text";

/** Marks the selected text and brings it into the middle of what is in sight. */
export function showFound(view: EditorView): void {
  hideFound();
  const { from, to, empty } = view.state.selection;
  if (empty) return;
  const range = document.createRange();
  const [start, end] = [view.domAtPos(from, 1), view.domAtPos(to, -1)];
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  CSS.highlights.set(name, new Highlight(range));

  // First the paragraph, which may not be laid out yet; then the text in it.
  start.node.parentElement!.scrollIntoView({ block: "center" });
  const scrolled = view.dom.closest(".document-scroll");
  if (!scrolled) return;
  const middle = (box: DOMRect) => box.top + box.height / 2;
  const away = middle(range.getBoundingClientRect()) - middle(scrolled.getBoundingClientRect());
  if (Math.abs(away) > scrolled.clientHeight / 3) scrolled.scrollBy({ top: away });
}

export function hideFound(): void {
  CSS.highlights.delete(name);
}
