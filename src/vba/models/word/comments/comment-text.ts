// The text of comments as macros write it: a paragraph ends with a carriage return, and a
// line with a vertical tab.

import type { CommentBody, CommentTextMark } from "../../../../documents/model/review-state";
import { commentParagraphs, validateCommentBody } from "../../../../documents/review/comment-body";
import { vbaFailure } from "../../../runtime/values/failures";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { textOf } from "../word-values";

const longestText = 10_000; // UTF-16 units

export function bodyText(body: CommentBody): string {
  const lines = commentParagraphs(body).map(({ content = [] }) =>
    content.map(({ text = "\v" }) => text).join(""),
  );
  return lines.join("\r");
}

/** The text that a macro gives, checked. */
export function givenText(value: VbaValue): string {
  const text = textOf(value).replace(/\r?\n/g, "\r");
  if (text.length > longestText || /[\x00-\x08\n\f\x0e-\x1f]/.test(text))
    throw vbaFailure("Word macro comment text exceeds the supported content limit.");
  return text;
}

export function replacementBody(text: string, marks?: readonly CommentTextMark[]): CommentBody {
  const look = marks && { marks: [...marks] };
  const content = text.split("\r").map((line) => {
    const parts = line.match(/\v|[^\v]+/g) ?? [];
    const nodes = parts.map((part) =>
      part === "\v"
        ? { type: "hardBreak" as const }
        : { type: "text" as const, text: part, ...look },
    );
    return { type: "paragraph" as const, ...(nodes.length > 0 && { content: nodes }) };
  });
  return validateCommentBody({ type: "doc", content }, { allowEmpty: true });
}
