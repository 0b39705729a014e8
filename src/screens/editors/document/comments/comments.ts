// What the review panel and the comment dialog do to the document. Each is one edit,
// and none is a tracked change.

import type { Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import type { Selection, Transaction } from "@tiptap/pm/state";
import type { DocumentComment } from "../../../../documents/model/review-state";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { applyChange } from "../edits/apply-change";
import { formatText } from "../edits/format-text";
import { documentSummary } from "../model/document-summary";
import { changeReview, reviewOf, setComments } from "../model/review";
import { toModel } from "../model/to-model";
import type { OpenDocument } from "../open-document";
import { editText, type TextEdit } from "../tracking/text-edits";
import { applyCommentAction, type CommentAction, type CommentValue } from "./comment-actions";

/** What a comment dialog is about, as it was when the dialog opened. */
export type PendingComment = Pick<CommentAction, "kind" | "id"> & {
  doc: Node;
  selection: Selection;
};

/** Throws a sentence for the user when the comment can't be kept. */
export function applyPendingComment(
  document: Pick<OpenDocument, "editor" | "model">,
  pending: PendingComment,
  value: CommentValue,
): void {
  const tr = commentEdit(document, pending, value);
  const problem = applyChange(() => document.editor.view.dispatch(tr));
  if (problem) throw new Error(problem);
}

/** The document as if the comment had been applied. */
export function withPendingComment(
  document: Pick<OpenDocument, "editor" | "model">,
  pending: PendingComment,
  value: CommentValue,
): RichDocument {
  return toModel(document.model, commentEdit(document, pending, value).doc);
}

function commentEdit(
  { editor, model }: Pick<OpenDocument, "editor" | "model">,
  { kind, id, doc, selection }: PendingComment,
  value: CommentValue,
): Transaction {
  const { state, schema } = editor;
  if (state.doc !== doc)
    throw new Error(
      "The document changed while this comment was open. Reopen the comment and try again.",
    );
  const { review, anchorId } = applyCommentAction(model, { kind, id, value });
  const tr = setComments(state.tr, review.comments);
  if (anchorId !== undefined) {
    const anchor = schema.marks.comment!.create({ id: anchorId });
    formatText(tr, selection, (marks) => anchor.addToSet(marks));
  }
  return tr;
}

/** Resolves or reopens a comment, for example. */
export function updateCommentRecord(
  editor: Editor,
  id: number,
  changes: Partial<DocumentComment>,
): void {
  const comments = reviewOf(editor.state.doc).comments.map((comment) =>
    comment.id === id ? { ...comment, ...changes } : comment,
  );
  changeReview(editor, { comments });
}

/** Removes a comment with its replies and its hold in the text. False where there is none. */
export function deleteCommentThread({ state, view }: Editor, id: number): boolean {
  const review = reviewOf(state.doc);
  if (!review.comments.some((comment) => comment.id === id)) return false;
  const isRemoved = (comment: DocumentComment) => comment.id === id || comment.parentId === id;
  const removed = new Set(review.comments.filter(isRemoved).map((comment) => comment.id));
  const comments = review.comments.filter((comment) => !removed.has(comment.id));
  const tr = setComments(state.tr, comments);
  removeAnchors(tr, removed);
  view.dispatch(tr);
  return true;
}

/** Notes, citations and breaks within commented text carry its comment too. */
function removeAnchors(tr: Transaction, ids: ReadonlySet<number>): void {
  const edits = documentSummary(tr.doc).places.flatMap(({ pos, node }): TextEdit[] => {
    const kept = node.marks.filter(
      ({ type, attrs }) => type.name !== "comment" || !ids.has(attrs.id),
    );
    if (kept.length === node.marks.length) return [];
    return [{ from: pos, to: pos + node.nodeSize, content: [node.mark(kept)] }];
  });
  editText(tr, edits);
}
