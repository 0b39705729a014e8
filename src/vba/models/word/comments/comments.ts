// Comments of the document or of a range, and the replies to one.

import type { DocumentComment } from "../../../../documents/model/review-state";
import { commentBodyText, formatCommentBody } from "../../../../documents/review/comment-body";
import { defaultCommentInitials } from "../../../../documents/review/comments";
import { nextReviewId } from "../../../../documents/review/review-ids";
import { coerceNumeric } from "../../../runtime/values/conversions";
import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import { longNumber } from "../../../runtime/values/numbers";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { members, ownerMembers } from "../../object-kinds";
import type { DocumentRun } from "../document-run";
import { boundsOf } from "../text/places";
import { refusalOf } from "../word-failures";
import { isTextRange, type TextRange, type WordObject, type WordObjectKind } from "../word-object";
import { annotate } from "./annotations";
import { givenText, replacementBody } from "./comment-text";

type Comments = WordObject<"wordComments">;

const mostComments = 1_000;

export const commentsKind: WordObjectKind<"wordComments"> = {
  members: members<DocumentRun, Comments>({
    ...ownerMembers,
    count: { read: (run, comments) => longNumber(contentOf(run, comments).length) },
    item: { call: item, takes: ["index"] },
    add: { call: add, takes: ["range", "text"] },
  }),
  call: item,
  takes: ["index"],
  items: (run, comments) => contentOf(run, comments).map(({ id }) => run.comments.object(id)),
  refusal: (member, access) =>
    access === "read" ? refusalOf("Comments", " yet")(member, access) : new VbaError(91),
};

function contentOf(run: DocumentRun, { range, parentId }: Comments): readonly DocumentComment[] {
  if (parentId !== undefined) return run.comments.all.filter((one) => one.parentId === parentId);
  const all = run.comments.inOrder();
  return range ? all.filter((comment) => isAbout(run, comment, range)) : all;
}

/** What a comment is about ends in the range, or at the very place of a cursor. */
function isAbout(run: DocumentRun, comment: DocumentComment, range: TextRange): boolean {
  run.tick();
  const { start, end } = boundsOf(run, range);
  const { end: place } = run.comments.scopeOf(comment);
  return start === end ? place === start : place > start && place <= end;
}

function item(run: DocumentRun, comments: Comments, args: readonly VbaValue[]): VbaValue {
  if (args.length !== 1 || args[0] === undefined) throw new VbaError(450);
  const found = contentOf(run, comments)[coerceNumeric("long", args[0]).value - 1];
  if (!found) throw new VbaError(5941, "The requested member of the collection does not exist.");
  return run.comments.object(found.id);
}

function add(run: DocumentRun, comments: Comments, args: readonly VbaValue[]): VbaValue {
  const [range, text] = args;
  if (args.length > 2) throw new VbaError(450);
  if (range === undefined) throw new VbaError(449);
  const isReply = comments.parentId !== undefined;
  if (!isTextRange(range) && !(isReply && isCommentRange(range))) throw new VbaError(13);
  if (run.comments.all.length >= mostComments)
    throw vbaFailure("Word macro exceeds the 1,000-comment limit.");

  const root = isReply ? run.comments.rootOf(run.comments.get(comments.parentId!)) : undefined;
  if (root) run.comments.scopeOf(root);
  const comment = newComment(run, givenText(text), root);
  if (!root) annotate(run, boundsOf(run, range as TextRange), comment.id);
  run.comments.change([...run.comments.all, comment]);
  return run.comments.object(comment.id);
}

function isCommentRange(value: VbaValue): boolean {
  return (value as Partial<WordObject>).kind === "wordCommentRange";
}

function newComment(
  { model, review }: DocumentRun,
  text: string,
  root: DocumentComment | undefined,
): DocumentComment {
  const body = formatCommentBody(replacementBody(text), review.commentFormatting);
  const date = new Date().toISOString();
  return {
    id: nextReviewId(model.doc, review.comments),
    text: commentBodyText(body),
    body,
    author: review.author,
    initials: defaultCommentInitials(review.author),
    date,
    dateUtc: date,
    resolved: root?.resolved ?? false,
    ...(root && { parentId: root.id }),
  };
}
