// The one road by which macros change text. Only the paragraphs that an edit touches are
// made anew; whatever else stands in them keeps its marks.

import { isWellFormed } from "../../../../core/model/text/unicode";
import { sameValue } from "../../../../core/model/same-value";
import type { Mark } from "../../../../documents/model/rich-document";
import type { StoryInline, StoryParagraph } from "../../../../documents/model/story";
import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import type { DocumentRun } from "../document-run";
import { isPlaced, type Span, type TextRange } from "../word-object";
import { assertPositions, boundsOf, followEdit } from "./places";
import {
  lineBreak,
  marksAt,
  paragraphAt,
  paragraphMark,
  type Piece,
  piecesOf,
  type Story,
  withoutLinks,
} from "./story";

export const longestText = 100_000; // UTF-16 units

/** Puts text in place of the range, which then covers it. Gives the length of the text. */
export function replaceText(run: DocumentRun, range: TextRange, text: string): number {
  const span = boundsOf(run, range);
  const typingMarks = isPlaced(range) ? range.typingMarks : undefined;
  const length = replaceSpan(run, span, text, typingMarks);
  if (isPlaced(range)) {
    const end = Math.min(span.start + length, run.story.text.length);
    Object.assign(range, { start: span.start, end });
  }
  return length;
}

/** Text that names no marks looks like the text in whose place it comes. */
export function replaceSpan(
  run: DocumentRun,
  { start, end }: Span,
  given: string,
  typingMarks?: readonly Mark[],
): number {
  run.assertEditable();
  assertPositions(run, start, end);
  const text = given.replace(/\r?\n/g, paragraphMark);
  const { story } = run;
  const before = story.text.length;
  if (text.length > longestText || before - (end - start) + text.length > longestText)
    throw vbaFailure("Word macro text exceeds 100,000 characters.");

  // Halves at its ends may find their partners in the story.
  if (!isWellFormed(text.replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, "")))
    throw dividedCharacter();
  const marks = typingMarks ?? marksAt(story, start);
  const lines = insertedLines(text, marks);
  const edited = editedParagraphs(run, { start, end }, lines, withoutLinks(marks));
  run.edited();
  run.replaceParagraphs(edited.first, edited.count, edited.paragraphs);
  followEdit(run, { start, end }, text.length, run.story.text.length - before);
  return text.length;
}

/** The content of each paragraph that the text begins, continues or ends. */
function insertedLines(text: string, marks: readonly Mark[]): StoryInline[][] {
  const node = (part: string): StoryInline =>
    part === lineBreak
      ? { type: "hardBreak" }
      : { type: "text", text: part, ...(marks.length > 0 && { marks: [...marks] }) };
  return text.split(paragraphMark).map((line) => (line.match(/\v|[^\v]+/g) ?? []).map(node));
}

type EditedParagraphs = { first: number; count: number; paragraphs: StoryParagraph[] };

/** `look` is that of paragraphs which the edit leaves without text. */
function editedParagraphs(
  run: DocumentRun,
  { start, end }: Span,
  lines: StoryInline[][],
  look: readonly Mark[],
): EditedParagraphs {
  const { story } = run;
  const first = paragraphAt(story, start);
  const last = paragraphAt(story, end);
  const like = story.paragraphs[first]!;
  const isAtEnd = end === story.text.length;

  // Behind the end of the story there is no paragraph yet that the text could continue.
  const isBehind = start === story.text.length;
  const opening = isBehind ? [] : cut(run, first, { start: 0, end: start });
  const closing = isAtEnd ? [] : cut(run, last, { start: end, end: Infinity });
  const paragraphs = lines.slice(0, -1).map((line, at) => {
    return withContent(like, at === 0 ? [...opening, ...line] : line, look);
  });

  const rest = lines.at(-1)!;
  const begun = lines.length === 1 ? [...opening, ...rest] : rest;
  if (begun.length > 0) paragraphs.push(withContent(like, [...begun, ...closing]));
  // A paragraph that starts behind the edit stays what it was.
  else if (!isAtEnd)
    paragraphs.push(
      untouched(story, last, end) ?? withContent(story.paragraphs[last]!, closing, look),
    );
  // The last paragraph can be emptied, but not removed.
  else if (lines.length === 1) paragraphs.push(withContent(like, [], look));

  if (isBehind) return { first: story.paragraphs.length, count: 0, paragraphs };
  return { first, count: last - first + 1, paragraphs };
}

function untouched(story: Story, paragraph: number, end: number): StoryParagraph | undefined {
  return story.starts[paragraph] === end ? story.paragraphs[paragraph] : undefined;
}

/** What a paragraph has inside the span. */
function cut(run: DocumentRun, paragraph: number, span: Span): StoryInline[] {
  return piecesOf(run.story, paragraph).flatMap((piece) => {
    run.tick();
    return partOf(piece, span) ?? [];
  });
}

export function partOf({ start, end, node }: Piece, span: Span): StoryInline | undefined {
  const from = Math.max(start, span.start);
  const to = Math.min(end, span.end);
  if (!node || from >= to) return undefined;
  if (node.type === "hardBreak" || (from === start && to === end)) return node;
  return { ...node, text: node.text.slice(from - start, to - start) };
}

/** The paragraph with other content, in which runs that look the same are one. */
export function withContent(
  paragraph: StoryParagraph,
  nodes: StoryInline[],
  emptyLook: readonly Mark[] = paragraph.marks ?? [],
): StoryParagraph {
  const content: StoryInline[] = [];
  let before: string | undefined;
  for (const node of nodes) {
    const last = content.at(-1);
    if (last?.type === "text" && node.type === "text" && sameValue(last.marks, node.marks)) {
      assertWhole(before, node.text);
      content[content.length - 1] = { ...last, text: last.text + node.text };
    } else {
      assertWhole(before, "");
      assertWhole("", node.text);
      content.push(node);
    }
    before = node.text;
  }
  assertWhole(before, "");
  const { content: _, marks: __, ...rest } = paragraph;
  if (content.length > 0) return { ...rest, content };
  return emptyLook.length > 0 ? { ...rest, marks: [...emptyLook] } : rest;
}

/** Edits cut texts anywhere, so half a surrogate pair may need what comes behind it. */
function assertWhole(before = "", after = ""): void {
  const isHalf = /[\ud800-\udbff]/.test(before.slice(-1));
  if (isHalf !== /^[\udc00-\udfff]/.test(after)) throw dividedCharacter();
}

function dividedCharacter(): VbaError {
  return new VbaError(
    5,
    "This Word edit would split a Unicode surrogate pair and cannot be saved safely. No changes were applied.",
  );
}
