// Review settings and comments stand in the document's root, and change without being
// tracked themselves. Undo takes back what happened to comments, but never turns tracking
// off or changes another setting.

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

const reviews = new WeakMap<DocumentReview, FullReview>();
const noReview = {};

/** The review settings and comments, the same record as long as they are the same. */
export function reviewOf(doc: Node): FullReview {
  const review = (doc.attrs.review as DocumentReview | null) ?? noReview;
  const known = reviews.get(review);
  if (known) return known;
  const full = reviewDefaults(review);
  reviews.set(review, full);
  reviews.set(full, full);
  return full;
}

// ── Changes ──────────────────────────────────────────────────────────────────

/**
 * A transaction that carries this key is neither refused nor recorded by "Track
 * changes". Every change that is not the user's own text edit carries it.
 */
export const tamwickTrackChanges = new PluginKey("tamwickTrackChanges");

export function untracked(tr: Transaction): Transaction {
  return tr.setMeta(tamwickTrackChanges, true);
}

export function changeReview(editor: Editor, changes: DocumentReview): void {
  setDocumentReview(editor, { ...reviewOf(editor.state.doc), ...changes });
}

/** Takes the whole review: what isn't in it gets its default. */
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
