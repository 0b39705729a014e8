// Turns the flat paragraphs of a comment into nested lists. A paragraph without a
// place in a list stays a plain one, so that no text is lost.

import type { CommentBlock, CommentParagraph } from "../../../model/review-state";
import { largestStart } from "../../../review/comment-structure";
import { wordListSequence } from "../lists/list-sequence";
import { NestedLists } from "../lists/nested-lists";
import type { WordNumbering } from "../lists/numbering";
import type { ParagraphNumber } from "../lists/paragraph-number";
import type { ImportIssues } from "../word-values";

/**
 * `number` is the place in a Word list, and without it the paragraph is plain.
 */
export type NumberedParagraph = { paragraph: CommentParagraph; number?: ParagraphNumber };

export function nestWordCommentParagraphs(
  entries: readonly NumberedParagraph[],
  numbering: WordNumbering,
  issues: ImportIssues,
): CommentBlock[] {
  const nested = new NestedLists<CommentBlock>();
  const count = wordListSequence();

  function addPlain(paragraph: CommentParagraph, issue: string) {
    issues.add(issue);
    nested.add(paragraph);
  }

  for (const { paragraph, number } of entries) {
    // The id "0" means no list in Word and gives `false`, so like "none" it makes a plain
    // paragraph without an issue. An undefined definition is one that can't be supported, and is
    // reported below.
    const definition = number && number.id !== "0" && numbering(number.id, number.level);
    if (!number || definition === false || definition === "none") {
      nested.add(paragraph);
      continue;
    }
    const { id, level } = number;
    if (!definition || !nested.hasRoom(number)) {
      addPlain(paragraph, "discontinuous or unsupported Word comment lists");
      continue;
    }
    const { ordered } = definition;
    // The count moves on once for each item that gets here, even if the limit then makes it plain.
    // Paragraphs refused above don't count.
    const place = { id, level, ordered, number: count(definition) };
    // The limit holds only for the number that opens a list, since later items store no start. An
    // item may pass it inside a list that is already open.
    if (ordered && place.number > largestStart && nested.begins(place))
      addPlain(paragraph, "Word comment continuation exceeds the supported start limit");
    else nested.addItem(paragraph, place);
  }
  return nested.blocks;
}
