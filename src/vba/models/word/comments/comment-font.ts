// Font of a comment's text. Its members change all of it.

import type { CommentBody, CommentTextMark } from "../../../../documents/model/review-state";
import {
  commentBody,
  commentParagraphs,
  validateCommentBody,
} from "../../../../documents/review/comment-body";
import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import type { VbaValue } from "../../../runtime/values/vba-value";
import type { DocumentRun } from "../document-run";
import { commonLook, looks } from "../formatting/look";
import type { WordObject } from "../word-object";

type CommentRange = WordObject<"wordCommentRange">;

export function readCommentLook(run: DocumentRun, { id }: CommentRange, name: string): VbaValue {
  const runs = textRuns(run, bodyOf(run, id));
  if (runs.length === 0)
    throw vbaFailure("Reading the font of an empty comment is not implemented yet.");
  const marks = runs.map(({ marks = [] }) => marks);
  return commonLook(marks, name, run.model.layout ?? {});
}

export function formatComment(
  run: DocumentRun,
  { id }: CommentRange,
  name: string,
  value: VbaValue,
): void {
  const body = structuredClone(bodyOf(run, id));
  const format = checkedFormat(name, value);
  const runs = textRuns(run, body);
  if (runs.length === 0)
    throw vbaFailure("Formatting empty comment ranges is not implemented yet.");
  for (const text of runs) {
    const marks = format(text.marks ?? []);
    if (marks.length > 0) text.marks = marks as CommentTextMark[];
    else delete text.marks;
  }
  run.comments.update(id, { body: validateCommentBody(body, { allowEmpty: true }) });
}

function bodyOf(run: DocumentRun, id: number): CommentBody {
  return commentBody(run.comments.get(id), run.review.commentFormatting);
}

function textRuns(run: DocumentRun, body: CommentBody) {
  const nodes = commentParagraphs(body).flatMap(({ content = [] }) => content);
  return nodes.filter((node) => {
    run.tick();
    return node.type === "text";
  });
}

/** Comments refuse every value that is wrong with the same error, and more names of fonts. */
function checkedFormat(name: string, value: VbaValue) {
  if (name === "name" && /[{};]/.test(String(value))) throw new VbaError(5);
  try {
    return looks.get(name)!.write(value);
  } catch (error) {
    throw error instanceof VbaError ? new VbaError(5) : error;
  }
}
