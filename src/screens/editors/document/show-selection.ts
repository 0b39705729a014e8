// Brings the selected text into sight. Paragraphs out of sight are not laid out, so where
// their text will stand is only known once they are near.

import type { EditorView } from "@tiptap/pm/view";

/** Text that is already near the middle stays where it is. Gives the range on the page. */
export function showSelection(view: EditorView): Range {
  const range = selectedRange(view);
  const scrolled = view.dom.closest(".document-scroll");
  if (!scrolled) return range;
  const element = shownElement(range.startContainer);
  element.scrollIntoView({ block: "nearest" });
  const shown = range.getClientRects().length > 0 ? range : element;
  const away = middle(shown) - middle(scrolled);
  if (Math.abs(away) > scrolled.clientHeight / 3) scrolled.scrollBy({ top: away });
  return range;
}

/** For text that the review display hides, the paragraph around it. */
function shownElement(node: Node): Element {
  let element = node instanceof Element ? node : node.parentElement!;
  while (!element.checkVisibility() && element.parentElement) element = element.parentElement;
  return element;
}

function middle(shown: Element | Range): number {
  const { top, height } = shown.getBoundingClientRect();
  return top + height / 2;
}

/**
 * Gives the keyboard to the selected text. A read-only text can't take it, and there the
 * toolkit doesn't show what is selected.
 */
export function focusSelection(view: EditorView): void {
  view.focus();
  if (view.editable) return;
  const shown = getSelection();
  shown?.removeAllRanges();
  shown?.addRange(selectedRange(view));
}

function selectedRange(view: EditorView): Range {
  const { from, to } = view.state.selection;
  const range = document.createRange();
  const [start, end] = [view.domAtPos(from, 1), view.domAtPos(to, -1)];
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  return range;
}
