// Checks the review of a document against its text: the settings, each comment,
// and every mark that anchors a comment or records a change.

import type { DocumentComment, FullReview } from "../model/review-state";
import type { Mark, RichDocument, RichDocumentNode } from "../model/rich-document";
import { commentBodyText, longestCommentText, validateCommentBody } from "./comment-body";
import { validDate } from "./dates";
import { reviewDefaults } from "./defaults";
import { isReviewId } from "./review-ids";
import { cleanText, isAuthor, isInitials } from "./review-text";
import { isTrackedChange } from "./tracked-changes";

export const mostComments = 1_000;
const mostDefaultMarks = 7;
const displays = ["markup", "final", "original"];

/**
 * The review with its defaults filled in, or a sentence for the first broken rule.
 * A caller that already knows the nodes with annotations hands them on.
 */
export function validateReview(
  model: Pick<RichDocument, "doc" | "review">,
  annotated: Iterable<RichDocumentNode> = annotatedNodes(model.doc),
): FullReview {
  const review = reviewDefaults(model.review);
  const { author, display, comments, commentFormatting } = review;
  const isReview =
    isAuthor(author) &&
    displays.includes(display) &&
    Array.isArray(comments) &&
    comments.length <= mostComments;
  if (!isReview) throw new Error("Invalid document review settings.");
  if (commentFormatting !== undefined) checkDefaultFormatting(commentFormatting);

  const byId = checkComments(comments);
  checkThreads(comments, byId);
  for (const node of annotated) checkAnnotations(node.marks ?? [], byId);
  return review;
}

function checkDefaultFormatting(marks: unknown): void {
  const types = Array.isArray(marks) ? marks.map((mark) => mark?.type) : [];
  if (
    !Array.isArray(marks) ||
    marks.length > mostDefaultMarks ||
    new Set(types).size < types.length
  )
    throw new Error("Invalid comment default formatting.");
  const sample = { type: "text", text: "x", marks };
  validateCommentBody({ type: "doc", content: [{ type: "paragraph", content: [sample] }] });
}

// ── Comments ─────────────────────────────────────────────────────────────────

/** Comments never change in place, so each is checked once. */
const checked = new WeakSet<DocumentComment>();

function checkComments(comments: readonly DocumentComment[]): Map<number, DocumentComment> {
  const byId = new Map<number, DocumentComment>();
  for (const comment of comments) {
    const isKnown = typeof comment === "object" && comment !== null && checked.has(comment);
    if (byId.has(comment?.id) || !(isKnown || isComment(comment)))
      throw new Error("Invalid document comment.");
    if (!isKnown) checkOptionalFields(comment);
    checked.add(comment);
    byId.set(comment.id, comment);
  }
  return byId;
}

function isComment(comment: DocumentComment | null): boolean {
  return (
    isReviewId(comment?.id) &&
    cleanText(comment.text, longestCommentText) &&
    isAuthor(comment.author) &&
    validDate(comment.date) &&
    typeof comment.resolved === "boolean"
  );
}

function checkOptionalFields(comment: DocumentComment): void {
  const { id, text, body, parentId, durableId, dateUtc, initials } = comment;
  if (body != null) {
    validateCommentBody(body, { allowEmpty: true });
    if (commentBodyText(body) !== text) throw new Error("Rich comment text and body disagree.");
  }
  if (parentId !== undefined && !(Number.isInteger(parentId) && parentId >= 1 && parentId !== id))
    throw new Error("Invalid comment reply parent.");
  if (durableId !== undefined && !isDurableId(durableId))
    throw new Error("Invalid durable comment identifier.");
  if (dateUtc !== undefined && !validDate(dateUtc)) throw new Error("Invalid comment UTC date.");
  if (initials !== undefined && !isInitials(initials)) throw new Error("Invalid comment initials.");
}

function isDurableId(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{8}$/i.test(value);
}

function checkThreads(
  comments: readonly DocumentComment[],
  byId: ReadonlyMap<number, DocumentComment>,
): void {
  const durableIds = new Set<string>();
  for (const { parentId, durableId } of comments) {
    if (parentId !== undefined && !isRoot(byId.get(parentId)))
      throw new Error("Comment replies must refer to an existing root comment.");
    if (durableId === undefined) continue;
    if (durableIds.has(durableId.toUpperCase()))
      throw new Error("Duplicate durable comment identifier.");
    durableIds.add(durableId.toUpperCase());
  }
}

function isRoot(comment: DocumentComment | undefined): boolean {
  return comment !== undefined && comment.parentId === undefined;
}

// ── Marks in the text ────────────────────────────────────────────────────────

export function isAnnotation(mark: Mark): boolean {
  return mark.type === "comment" || isTrackedChange(mark);
}

function* annotatedNodes(node: RichDocumentNode): Generator<RichDocumentNode> {
  if (node.marks?.some(isAnnotation)) yield node;
  for (const child of node.content ?? []) yield* annotatedNodes(child);
}

function checkAnnotations(
  marks: readonly Mark[],
  comments: ReadonlyMap<number, DocumentComment>,
): void {
  if (marks.length > 1 && marks.filter(isTrackedChange).length > 1)
    throw new Error("A text run cannot be both inserted and deleted.");
  for (const mark of marks) {
    if (mark.type === "comment") {
      const comment = comments.get(mark.attrs?.id);
      if (!comment) throw new Error("The document contains an unknown comment reference.");
      if (!isRoot(comment))
        throw new Error("A comment reply cannot have a separate document anchor.");
    } else if (isTrackedChange(mark) && !isChangeRecord(mark.attrs))
      throw new Error("Invalid tracked change.");
  }
}

/** Kept, like the comments. */
const checkedChanges = new WeakSet<object>();

function isChangeRecord(attrs: Partial<Record<"id" | "author" | "date", unknown>> | undefined) {
  if (attrs && checkedChanges.has(attrs)) return true;
  if (!(isReviewId(attrs?.id) && isAuthor(attrs.author) && validDate(attrs.date))) return false;
  checkedChanges.add(attrs);
  return true;
}
