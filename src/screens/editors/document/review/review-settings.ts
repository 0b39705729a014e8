// Review settings and comments stand in the document's root. They change without
// being tracked themselves.

import type { Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { PluginKey, type Transaction } from "@tiptap/pm/state";
import { Step, StepResult } from "@tiptap/pm/transform";
import type {
  DocumentComment,
  DocumentReview,
  FullReview,
} from "../../../../documents/model/review-state";
import { reviewDefaults } from "../../../../documents/review/defaults";
import { reviewOf } from "../model/to-model";

/**
 * A transaction that carries this key is neither refused nor recorded by "Track
 * changes". Every change that is not the user's own text edit carries it.
 */
export const tamwickTrackChanges = new PluginKey("tamwickTrackChanges");

export function untracked(tr: Transaction): Transaction {
  return tr.setMeta(tamwickTrackChanges, true);
}

/** Only these settings or comments. */
export function changeReview(editor: Editor, changes: DocumentReview): void {
  setDocumentReview(editor, { ...reviewOf(editor.state.doc), ...changes });
}

/**
 * The whole review, as in `{ ...reviewOf(editor.state.doc), enabled: true }`. Undo takes
 * back what happened to comments, but never turns tracking off or changes another setting.
 */
export function setDocumentReview({ state, view }: Editor, review: DocumentReview): void {
  const changed = reviewDefaults(review);
  const tr = untracked(state.tr).step(new ReviewStep(changed));
  if (changed.comments === reviewOf(state.doc).comments) tr.setMeta("addToHistory", false);
  view.dispatch(tr);
}

export function setComments(tr: Transaction, comments: DocumentComment[]): Transaction {
  return untracked(tr).step(new ReviewStep({ comments }));
}

class ReviewStep extends Step {
  constructor(readonly changes: Partial<FullReview>) {
    super();
  }

  apply({ type, attrs, content, marks }: Node): StepResult {
    const review = { ...attrs.review, ...this.changes };
    return StepResult.ok(type.create({ ...attrs, review }, content, marks));
  }

  invert(doc: Node): Step {
    return new ReviewStep({ comments: reviewOf(doc).comments });
  }

  map(): Step {
    return this;
  }

  toJSON(): unknown {
    return { changes: this.changes };
  }
}
