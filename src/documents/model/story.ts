// The text of a document as one line of characters, in which macros have their positions.
// A line break takes one of them, and so does the end of each paragraph. Only documents of
// plain paragraphs have a story: nothing says where a table would stand in it.

import type { HardBreakNode, HeadingNode, ParagraphNode, TextNode } from "./rich-document";

export type StoryParagraph = ParagraphNode | HeadingNode;
export type StoryInline = TextNode | HardBreakNode;

type AnyNode = { type: string };

export function isStoryParagraph(node: AnyNode): node is StoryParagraph {
  return node.type === "paragraph" || node.type === "heading";
}

function isStoryInline(node: AnyNode): node is StoryInline {
  return node.type === "text" || node.type === "hardBreak";
}

export function hasPlainContent({ content = [] }: StoryParagraph): boolean {
  return content.every(isStoryInline);
}

/** In UTF-16 units. */
export function inlineLength(node: StoryInline): number {
  return node.type === "text" ? node.text.length : 1;
}

/** Without the end of the paragraph. Its content must be plain. */
export function paragraphLength({ content = [] }: StoryParagraph): number {
  return content.reduce((length, node) => length + inlineLength(node as StoryInline), 0);
}
