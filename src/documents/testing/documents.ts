// Hand-written documents that use every node and mark type, for the tests of
// everything that reads, writes, shows or changes documents.

import type {
  BlockNode,
  InlineNode,
  Mark,
  ParagraphNode,
  RichDocument,
} from "../model/rich-document";

/** A red and a blue pixel side by side. */
export const smallPng =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAAD0lEQVR4nGP4z8AARP8BAAf+Af/nL5Y5AAAAAElFTkSuQmCC";

export function text(value: string, ...marks: Mark[]): InlineNode {
  return marks.length > 0 ? { type: "text", text: value, marks } : { type: "text", text: value };
}

export function paragraph(...content: (InlineNode | string)[]): ParagraphNode {
  return {
    type: "paragraph",
    content: content.map((inline) => (typeof inline === "string" ? text(inline) : inline)),
  };
}

export function documentOf(...content: BlockNode[]): RichDocument {
  return { kind: "document", doc: { type: "doc", content } };
}
