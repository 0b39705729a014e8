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
  const left = aside(range.getClientRects()[0], scrolled);
  if (left !== 0) scrolled.scrollBy({ left });
  return range;
}

/** How far a page that is wider than the window must move to show where a text begins. */
function aside(text: DOMRect | undefined, scrolled: Element): number {
  if (!text) return 0;
  const { left, right, width } = scrolled.getBoundingClientRect();
  const away = text.left - left - width / 3;
  const isShown = text.left >= left && (text.right <= right || away <= 0);
  return isShown ? 0 : away;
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
 * Gives the keyboard to the selected text. Where the text is read-only, the toolkit neither
 * does that nor shows what is selected.
 */
export function focusSelection(view: EditorView): void {
  view.focus();
  if (view.editable) return;
  view.dom.focus({ preventScroll: true, focusVisible: false });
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
