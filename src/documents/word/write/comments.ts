// The text of comments. Each has a paragraph id, by which further parts say more of it.

import { documentPart } from "../../../core/office/office-kinds";
import type { CommentBlock, FullReview } from "../../model/review-state";
import { commentBody } from "../../review/comment-body";
import { knownDate } from "../../review/dates";
import { paragraphId, writeWordCommentState } from "./comment-state";
import { writeInline } from "./inline";
import { word, wordPart } from "./markup";
import { numbering, paragraph, type ListItem, type ParagraphProperties } from "./paragraphs";
import type { Writing } from "./writing";

/** To be called after the body, whose runs are numbered from 0 to anchor the comments. */
export function writeComments(review: FullReview, writing: Writing): void {
  const { comments, commentFormatting } = review;
  if (comments.length === 0) return;
  const inComments = { ...writing, part: "word/comments.xml" };
  const list = comments.map((comment) => {
    const { content } = commentBody(comment, commentFormatting);
    const paragraphs = flatParagraphs(content, inComments);
    const { id, author, date, initials } = comment;
    const markup = paragraphs.map(({ format, content }, index) => {
      const isLast = index === paragraphs.length - 1;
      return paragraph(format, content, isLast ? { "w14:paraId": paragraphId(comment.id) } : {});
    });
    return word("comment", { id, author, date: knownDate(date), initials }, markup.join(""));
  });
  writing.package.addWordPart("comments.xml", "comments", wordPart("comments", list.join("")));
  writing.package.relate(documentPart, { type: "comments", target: "comments.xml" });
  writeWordCommentState(writing.package, comments);
}

type FlatParagraph = { format: ParagraphProperties; content: string };

function flatParagraphs(
  blocks: readonly CommentBlock[],
  writing: Writing,
  item?: ListItem,
): FlatParagraph[] {
  return blocks.flatMap((block) => {
    if (block.type === "paragraph") {
      const format = item ? { numPr: numbering(item) } : {};
      return [{ format, content: writeInline(block.content, writing) }];
    }
    const ordered = block.type === "orderedList";
    const level = item ? item.level + 1 : 0;
    const start = (ordered && block.attrs?.start) || 1;
    const list = writing.lists.add({ ordered, start, level });
    // An item is one paragraph, followed by nothing but lists.
    return block.content.flatMap(({ content }) =>
      flatParagraphs(content, writing, { list, level }),
    );
  });
}
