// Marks the found text on the page. The browser paints a selection only where the
// keyboard is, and that is in the dialog.

import type { EditorView } from "@tiptap/pm/view";
import { showSelection } from "../selection/show-selection";

const name = "found-text";

/** Only for while something may be found: with such a rule, the styles of all text take twice as long. */
export const foundTextCss = `::highlight(${name}) { color: var(--on-accent); background: var(--accent); }`;

/** Marks the selected text and brings it into sight. */
export function showFound(view: EditorView): void {
  CSS.highlights.set(name, new Highlight(showSelection(view)));
}

export function hideFound(): void {
  CSS.highlights.delete(name);
}
