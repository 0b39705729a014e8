import type { Editor } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
import { documentSummary } from "../model/document-summary";
import { focusSelection, showSelection } from "./show-selection";

/**
 * Selects the text and notes of a comment or tracked change, from the first to the last,
 * and gives them the keyboard. False where nothing carries it.
 */
export function selectAnnotation(
  editor: Editor,
  type: "comment" | "insertion" | "deletion",
  id: number,
): boolean {
  const { state, view } = editor;
  const runs = documentSummary(state.doc).places.filter(({ node }) =>
    node.marks.some((mark) => mark.type.name === type && mark.attrs.id === id),
  );
  const [first, last] = [runs[0], runs.at(-1)];
  if (!first || !last) return false;
  const selection = TextSelection.create(state.doc, first.pos, last.pos + last.node.nodeSize);
  view.dispatch(state.tr.setSelection(selection));
  focusSelection(view);
  showSelection(view);
  return true;
}
