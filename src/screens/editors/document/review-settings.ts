// Review settings and comments stand in the document's root. They change without
// being tracked themselves.

import type { Editor } from "@tiptap/core";
import { PluginKey, type Transaction } from "@tiptap/pm/state";
import type { DocumentReview } from "../../../documents/model/review-state";
import { reviewDefaults } from "../../../documents/review/defaults";

/**
 * A transaction that carries this key is neither refused nor recorded by "Track
 * changes". Every change that is not the user's own text edit carries it.
 */
export const tamwickTrackChanges = new PluginKey("tamwickTrackChanges");

export function untracked(tr: Transaction): Transaction {
  return tr.setMeta(tamwickTrackChanges, true);
}

/** The whole review, as in `{ ...reviewOf(editor.state.doc), enabled: true }`. */
export function setDocumentReview({ state, view }: Editor, review: DocumentReview): void {
  view.dispatch(untracked(state.tr.setDocAttribute("review", reviewDefaults(review))));
}
