// The story of a document as its macros read it: the text with the place of each paragraph.

import type { DocNode, Mark } from "../../../../documents/model/rich-document";
import {
  hasPlainContent,
  inlineLength,
  isStoryParagraph,
  type StoryInline,
  type StoryParagraph,
} from "../../../../documents/model/story";
import { vbaFailure } from "../../../runtime/values/failures";

export const lineBreak = "\v";
export const paragraphMark = "\r";

export type Story = {
  readonly paragraphs: readonly StoryParagraph[];
  /** Where each paragraph starts. One more entry tells the end of the story. */
  readonly starts: readonly number[];
  readonly text: string;
};

/** A run of text, a line break, or the end of a paragraph, which is no node. */
export type Piece = { start: number; end: number; node?: StoryInline };

/** `tick` charges for each paragraph. */
export function readStory({ content = [] }: DocNode, tick: () => void): Story {
  const paragraphs: StoryParagraph[] = [];
  for (const node of content) {
    tick();
    if (!isStoryParagraph(node))
      throw vbaFailure("Word character ranges across structural content are not implemented yet.");
    if (!hasPlainContent(node))
      throw vbaFailure("This Word range contains unsupported references or objects.");
    paragraphs.push(node);
  }
  const none: Story = { paragraphs: [], starts: [0], text: "" };
  return withParagraphs(none, 0, 0, paragraphs.length > 0 ? paragraphs : [{ type: "paragraph" }]);
}

/** The story with other paragraphs in place of some. */
export function withParagraphs(
  story: Story,
  first: number,
  count: number,
  replacement: readonly StoryParagraph[],
): Story {
  const texts = replacement.map(paragraphText);
  const start = story.starts[first]!;
  const end = story.starts[first + count]!;
  const starts = story.starts.slice(0, first + 1);
  for (const text of texts) starts.push(starts.at(-1)! + text.length);
  const moved = starts.at(-1)! - end;
  for (let at = first + count + 1; at < story.starts.length; at++)
    starts.push(story.starts[at]! + moved);
  return {
    paragraphs: story.paragraphs.toSpliced(first, count, ...replacement),
    starts,
    text: story.text.slice(0, start) + texts.join("") + story.text.slice(end),
  };
}

/** A line end inside a run looks like a line break, and reads as one. */
function paragraphText({ content = [] }: StoryParagraph): string {
  const texts = content.map(({ text = lineBreak }) =>
    text.includes("\r") || text.includes("\n") ? text.replace(/[\r\n]/g, lineBreak) : text,
  );
  return texts.join("") + paragraphMark;
}

/** The place of the paragraph that holds the position; the last one at the end. */
export function paragraphAt({ starts }: Story, position: number): number {
  let first = 0;
  let last = starts.length - 2;
  while (first < last) {
    const middle = (first + last + 1) >> 1;
    if (starts[middle]! <= position) first = middle;
    else last = middle - 1;
  }
  return first;
}

export function piecesOf({ paragraphs, starts }: Story, paragraph: number): Piece[] {
  let start = starts[paragraph]!;
  const pieces = (paragraphs[paragraph]!.content ?? []).map((inline): Piece => {
    const node = inline as StoryInline;
    const end = start + inlineLength(node);
    const piece = { start, end, node };
    start = end;
    return piece;
  });
  return [...pieces, { start, end: start + 1 }];
}

/** The piece that holds the position; the last one at the end. */
export function pieceAt(story: Story, position: number): Piece {
  const pieces = piecesOf(story, paragraphAt(story, position));
  return pieces.find(({ end }) => end > position) ?? pieces.at(-1)!;
}

/**
 * The marks of text that comes in at the position. At the end of a paragraph or line it looks like
 * the text before it, since imported text has its font in its marks, but joins no link.
 */
export function marksAt(story: Story, position: number): readonly Mark[] {
  const there = pieceAt(story, position);
  if (there.node?.type === "text") return there.node.marks ?? [];
  const paragraph = paragraphAt(story, position);
  const before = piecesOf(story, paragraph).findLast(
    ({ end, node }) => end <= there.start && node?.type === "text",
  );
  return withoutLinks(before?.node?.marks ?? story.paragraphs[paragraph]!.marks ?? []);
}

export const withoutLinks = (marks: readonly Mark[]) => marks.filter(({ type }) => type !== "link");

export function hasStory({ content = [] }: DocNode): boolean {
  return content.every((node) => isStoryParagraph(node) && hasPlainContent(node));
}
