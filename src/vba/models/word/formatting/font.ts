// Font of a range, and of the text of a comment. On an empty range it tells how the text will
// look that is typed there.

import type { VbaValue } from "../../../runtime/values/vba-value";
import { vbaFailure } from "../../../runtime/values/failures";
import { members, ownerMembers } from "../../object-kinds";
import { formatComment, readCommentLook } from "../comments/comment-font";
import type { DocumentRun } from "../document-run";
import { partOf } from "../text/edit-text";
import { changeMarks } from "../text/mark-text";
import { boundsOf, touchedParagraphs } from "../text/places";
import { marksAt, piecesOf } from "../text/story";
import {
  isPlaced,
  type Span,
  type TextRange,
  type WordMember,
  type WordObject,
  type WordObjectKind,
} from "../word-object";
import { commonLook, looks, type Marks } from "./look";

export const fontKind: WordObjectKind<"wordFont"> = {
  members: members({
    ...ownerMembers,
    ...Object.fromEntries([...looks.keys()].map((name) => [name, fontMember(name)])),
  }),
  refusal: (member, _access, { range }) =>
    range.kind === "wordCommentRange"
      ? vbaFailure("Word comment Font.", member, " is not implemented yet.")
      : vbaFailure("Word Font.", member, " is not implemented."),
};

function fontMember(name: string): WordMember<WordObject<"wordFont">> {
  return {
    read: (run, { range }) =>
      range.kind === "wordCommentRange"
        ? readCommentLook(run, range, name)
        : readLook(run, range, name),
    write(run, { range }, value) {
      if (range.kind === "wordCommentRange") formatComment(run, range, name, value);
      else formatText(run, range, name, value);
    },
  };
}

/** Ranges have some of the members themselves. */
export function ownLook(name: string): WordMember {
  return {
    read: (run, range) => readLook(run, range, name),
    write: (run, range, value) => formatText(run, range, name, value),
  };
}

function readLook(run: DocumentRun, range: TextRange, name: string): VbaValue {
  const { start, end } = boundsOf(run, range);
  const runs =
    start === end ? [typedMarks(run, range, start)] : marksWithin(run, range, { start, end });
  return commonLook(runs, name, run.model.layout ?? {});
}

function typedMarks(run: DocumentRun, range: TextRange, position: number): Marks {
  const chosen = isPlaced(range) ? range.typingMarks : undefined;
  return chosen ?? marksAt(run.story, position);
}

function marksWithin(run: DocumentRun, range: TextRange, span: Span): Marks[] {
  const touched = touchedParagraphs(run, range);
  const found: Marks[] = [];
  for (let paragraph = touched.start; paragraph <= touched.end; paragraph++)
    for (const piece of piecesOf(run.story, paragraph)) {
      run.tick();
      if (piece.node?.type === "text" && partOf(piece, span)) found.push(piece.node.marks ?? []);
    }
  return found;
}

function formatText(run: DocumentRun, range: TextRange, name: string, value: VbaValue): void {
  run.assertEditable();
  const format = looks.get(name)!.write(value);
  const { start, end } = boundsOf(run, range);
  if (start === end) {
    if (isPlaced(range)) range.typingMarks = format(typedMarks(run, range, start));
    return;
  }
  // The end of the last paragraph has no look.
  changeMarks(run, { start, end: Math.min(end, run.story.text.length - 1) }, format);
  run.edited();
}
