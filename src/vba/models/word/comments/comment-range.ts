// The text of a comment as a range: all of it, always.

import {
  commentBody,
  commentBodyText,
  commentParagraphs,
} from "../../../../documents/review/comment-body";
import { vbaFailure } from "../../../runtime/values/failures";
import { longNumber } from "../../../runtime/values/numbers";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { type Member, members, ownerMembers, readOnly } from "../../object-kinds";
import type { DocumentRun } from "../document-run";
import { refusalOf } from "../word-failures";
import { wordObject, type WordObject, type WordObjectKind } from "../word-object";
import { formatComment, readCommentLook } from "./comment-font";
import { bodyText, givenText, replacementBody } from "./comment-text";

type CommentRange = WordObject<"wordCommentRange">;

const commentsStory = 4;

export const commentRangeKind: WordObjectKind<"wordCommentRange"> = {
  members: members<DocumentRun, CommentRange>({
    ...ownerMembers,
    document: readOnly(({ document }) => document),
    text: { read: textOfComment, write: (run, { id }, value) => replaceText(run, id, value) },
    start: { read: ({ comments }, { id }) => longNumber(comments.textOf(id).start) },
    end: { read: ({ comments }, { id }) => longNumber(comments.textOf(id).end) },
    storytype: { read: () => longNumber(commentsStory) },
    duplicate: { read: (_run, { id }) => wordObject("wordCommentRange", { id }) },
    font: { read: (_run, range) => wordObject("wordFont", { range }) },
    bold: ownLook("bold"),
    italic: ownLook("italic"),
    underline: ownLook("underline"),
  }),
  value: textOfComment,
  refusal: (member, access) =>
    access === "read"
      ? refusalOf("comment Range", " yet")(member, access)
      : refusalOf("wordCommentRange")(member, access),
};

function ownLook(name: string): Member<DocumentRun, CommentRange> {
  return {
    read: (run, range) => readCommentLook(run, range, name),
    write: (run, range, value) => formatComment(run, range, name, value),
  };
}

function textOfComment({ comments }: DocumentRun, { id }: CommentRange): string {
  const comment = comments.find(id);
  return comment ? bodyText(commentBody(comment)) : "";
}

/** The new text looks as the old one began. */
function replaceText({ comments }: DocumentRun, id: number, value: VbaValue): void {
  const { body: old } = comments.get(id);
  if (old?.content.some(({ type }) => type !== "paragraph"))
    throw vbaFailure(
      "Replacing text of a numbered or bulleted comment range is not implemented yet. Use the comment editor to preserve its lists.",
    );
  const nodes = old ? commentParagraphs(old).flatMap(({ content = [] }) => content) : [];
  const first = nodes.find(({ type }) => type === "text");
  const body = replacementBody(givenText(value), first?.marks);
  comments.update(id, { body, text: commentBodyText(body) });
}
