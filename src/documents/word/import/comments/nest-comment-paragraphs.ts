// Turns the flat paragraphs of a comment into nested lists. A paragraph without a
// place in a list stays a plain one, so that no text is lost.

import type {
  CommentBlock,
  CommentBulletList,
  CommentOrderedList,
  CommentParagraph,
} from "../../../model/review-state";
import { largestStart } from "../../../review/comment-structure";
import { wordListSequence } from "../lists/list-sequence";
import type { WordNumbering } from "../lists/numbering";
import type { ParagraphNumber } from "../lists/paragraph-number";
import type { ImportIssues } from "../word-values";

export type NumberedParagraph = { paragraph: CommentParagraph; number?: ParagraphNumber };

type OpenList = { id: string; ordered: boolean; list: CommentBulletList | CommentOrderedList };

export function nestWordCommentParagraphs(
  entries: readonly NumberedParagraph[],
  numbering: WordNumbering,
  issues: ImportIssues,
): CommentBlock[] {
  const blocks: CommentBlock[] = [];
  const open: OpenList[] = []; // by level
  const count = wordListSequence();

  function addPlain(paragraph: CommentParagraph, issue?: string) {
    if (issue) issues.add(issue);
    open.length = 0;
    blocks.push(paragraph);
  }

  for (const { paragraph, number } of entries) {
    if (!number || number.id === "0") {
      addPlain(paragraph);
      continue;
    }
    const { id, level } = number;
    const definition = numbering(id, level);
    if (!definition || level > open.length) {
      addPlain(paragraph, "discontinuous or unsupported Word comment lists");
      continue;
    }
    const { ordered } = definition;
    const start = count(definition);
    open.length = Math.min(open.length, level + 1);

    const current = open[level];
    if (current?.id !== id || current.ordered !== ordered) {
      if (ordered && start > largestStart) {
        addPlain(paragraph, "Word comment continuation exceeds the supported start limit");
        continue;
      }
      const list: OpenList["list"] = ordered
        ? { type: "orderedList", attrs: { start }, content: [] }
        : { type: "bulletList", content: [] };
      const siblings = level === 0 ? blocks : open[level - 1].list.content.at(-1)!.content;
      siblings.push(list);
      open[level] = { id, ordered, list };
    }
    open[level].list.content.push({ type: "listItem", content: [paragraph] });
  }
  return blocks;
}
