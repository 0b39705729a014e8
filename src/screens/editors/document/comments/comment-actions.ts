// Adds, answers and edits comments in a review. Nothing but the review changes; where
// the text carries a new comment is the caller's business.

import { utf8Length } from "../../../../core/model/text/text-length";
import type {
  CommentBody,
  DocumentComment,
  FullReview,
} from "../../../../documents/model/review-state";
import type { RichDocument } from "../../../../documents/model/rich-document";
import {
  commentBodyText,
  formatCommentBody,
  validateCommentBody,
} from "../../../../documents/review/comment-body";
import { defaultCommentInitials } from "../../../../documents/review/comments";
import { reviewDefaults } from "../../../../documents/review/defaults";
import { nextReviewId } from "../../../../documents/review/review-ids";
import { mostComments, validateReview } from "../../../../documents/review/validate-review";

export type CommentValue = { text: string; body: CommentBody };

export type CommentAction = {
  kind: "new" | "reply" | "edit";
  /** The comment that is answered or edited. */
  id?: number;
  value: CommentValue;
};

type Providers = {
  /** Gives an id that no comment or change has. */
  allocate?: () => number;
  /** Gives the time, as in 2024-05-31T09:00:00.000Z. */
  now?: () => string;
};

const largestModel = 4 * 1024 * 1024; // bytes of JSON

/** Throws a sentence for the user when the comment can't be kept. */
export function applyCommentAction(
  model: RichDocument,
  { kind, id, value }: CommentAction,
  { allocate, now = () => new Date().toISOString() }: Providers = {},
): { review: FullReview; anchorId?: number } {
  if (!["new", "reply", "edit"].includes(kind)) throw new Error("Choose a comment action.");
  const review = reviewDefaults(model.review);
  const { comments, author, commentFormatting } = review;
  const { text } = value;
  const body = validateCommentBody(value.body);
  if (commentBodyText(body) !== text) throw new Error("Rich comment text and body disagree.");

  if (kind === "edit") {
    if (!comments.some((comment) => comment.id === id))
      throw new Error("This comment was removed.");
    const edited = comments.map((comment) =>
      comment.id === id ? { ...comment, text, body } : comment,
    );
    return { review: checkedReview(model, { ...review, comments: edited }) };
  }

  if (comments.length >= mostComments)
    throw new Error("This document already contains the maximum 1,000 comments.");
  if (kind === "reply" && !comments.some((comment) => comment.id === id && isOpenThread(comment)))
    throw new Error("Reopen this thread before adding a reply.");
  const date = now();
  const added: DocumentComment = {
    id: allocate ? allocate() : nextReviewId(model.doc, comments),
    text,
    body: formatCommentBody(body, commentFormatting),
    author,
    initials: defaultCommentInitials(author),
    date,
    dateUtc: date,
    resolved: false,
    ...(kind === "reply" ? { parentId: id } : {}),
  };
  const changed = checkedReview(model, { ...review, comments: [...comments, added] });
  return kind === "new" ? { review: changed, anchorId: added.id } : { review: changed };
}

function isOpenThread({ parentId, resolved }: DocumentComment): boolean {
  return parentId === undefined && !resolved;
}

function checkedReview(model: RichDocument, review: FullReview): FullReview {
  const changed = { ...model, review };
  validateReview(changed);
  if (utf8Length(JSON.stringify(changed)) > largestModel)
    throw new Error("This comment would exceed the document size limit.");
  return review;
}
