// The rich text of comments: its check, its plain text, and the text of comments
// that have no rich text of their own.

import type {
  CommentBody,
  CommentInline,
  CommentParagraph,
  CommentTextMark,
  DocumentComment,
} from "../model/review-state";
import { isCleanText } from "../model/text-controls";
import { checkCommentMarks } from "./comment-marks";
import { commentParagraphs } from "./comment-structure";

export { commentParagraphs };

const mostInlineNodes = 2_000;
export const longestCommentText = 10_000;

/** The plain text of every body that passed the check. Bodies never change in place. */
const checkedTexts = new WeakMap<object, string>();

/** The body itself, or a sentence that says what is wrong with it. */
export function validateCommentBody(
  body: unknown,
  { allowEmpty = false }: { allowEmpty?: boolean } = {},
): CommentBody {
  const known = checkedTexts.get(body as object);
  const text = known ?? checkedText(body);
  const isBlank = text.trim() === "";
  if (text.length > longestCommentText || (isBlank && !allowEmpty))
    throw new Error("A comment must contain between 1 and 10,000 text characters.");
  if (known === undefined) checkedTexts.set(body as object, text);
  return body as CommentBody;
}

function checkedText(body: unknown): string {
  const paragraphs = commentParagraphs(body);
  let inlineNodes = 0;
  for (const { content = [] } of paragraphs)
    for (const node of content) {
      inlineNodes += 1;
      if (inlineNodes > mostInlineNodes || !isInline(node))
        throw new Error("Invalid rich comment content.");
      checkCommentMarks(node.marks ?? []);
    }
  return plainText(paragraphs);
}

function isInline(node: CommentInline): boolean {
  return node.type === "hardBreak" || (isCleanText(node.text) && node.text !== "");
}

// ── Text ─────────────────────────────────────────────────────────────────────

export function commentBodyText(body: CommentBody): string {
  return checkedTexts.get(body) ?? plainText(commentParagraphs(body));
}

function plainText(paragraphs: readonly CommentParagraph[]): string {
  const textOf = (node: CommentInline) => (node.type === "hardBreak" ? "\n" : node.text);
  return paragraphs.map(({ content = [] }) => content.map(textOf).join("")).join("\n");
}

/** The rich text of a comment, made from its plain text when it has none of its own. */
export function commentBody(
  comment: Pick<DocumentComment, "text" | "body">,
  defaults: readonly CommentTextMark[] = [],
): CommentBody {
  if (comment.body) return comment.body;
  const content = comment.text.split("\n").map((line): CommentParagraph => {
    if (line === "") return { type: "paragraph" };
    return { type: "paragraph", content: [{ type: "text", text: line }] };
  });
  return formatCommentBody({ type: "doc", content }, defaults);
}

/** A new body whose text carries the default marks beneath its own. */
export function formatCommentBody(
  body: CommentBody,
  defaults: readonly CommentTextMark[] = [],
): CommentBody {
  commentParagraphs(body);
  const copy = structuredClone(body);
  for (const { content = [] } of commentParagraphs(copy))
    for (const node of content) {
      if (node.type !== "text") continue;
      const marks = withDefaults(node.marks ?? [], defaults);
      if (marks.length > 0) node.marks = marks;
      else delete node.marks;
    }
  return copy;
}

function withDefaults(
  own: readonly CommentTextMark[],
  defaults: readonly CommentTextMark[],
): CommentTextMark[] {
  const byType = new Map<string, CommentTextMark>();
  for (const mark of defaults) byType.set(mark.type, structuredClone(mark));
  for (const mark of own) {
    const below = byType.get(mark.type);
    const joined =
      mark.type === "textStyle" && below?.type === "textStyle"
        ? { ...mark, attrs: { ...below.attrs, ...mark.attrs } }
        : mark;
    byType.set(mark.type, joined);
  }
  return [...byType.values()];
}
