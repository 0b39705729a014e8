// A text in the window in which words are looked for: a field, or a paragraph of a larger text.

import type { Word } from "./words";

export type WrittenText = {
  text: string;
  /** Where it stands in the text. Nothing when it is elsewhere, or something is selected. */
  cursor: number | undefined;
  /** It moves along with the text that is typed before it. */
  rangeOf(word: Word): Range | ValueRange;
  select(word: Word): void;
};

/** A range in the text of a field. */
export type ValueRange = AbstractRange & {
  getBoundingClientRect(): DOMRect;
  disconnect(): void;
};

type Field = HTMLInputElement | HTMLTextAreaElement;
type MarkableField = Field & { createValueRange(start: number, end: number): ValueRange };

export function isField(element: Element): element is Field {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
}

/** Older browsers can mark no text in fields, or none at all. */
export function canMark(text: Element): boolean {
  return isField(text) ? "createValueRange" in text : "Highlight" in window;
}

export function fieldText(field: Field): WrittenText {
  const { selectionStart, selectionEnd } = field;
  return {
    text: field.value,
    cursor: selectionStart === selectionEnd ? (selectionStart ?? undefined) : undefined,
    rangeOf: ({ start, end }) => (field as MarkableField).createValueRange(start, end),
    select: ({ start, end }) => field.setSelectionRange(start, end),
  };
}

export const paragraphs = "p, h1, h2, h3, h4, h5, h6, .cm-line";
/** Notes and pictures in a line, the end of a line, and what is no language. */
const gaps = "[contenteditable=false], br, code";
/** What has been deleted is there only to be looked at. */
const deleted = "del";

type Piece = { node: Text; start: number };

/** A word may have letters of several looks, each a text of its own. */
export function paragraphText(paragraph: Element): WrittenText {
  const pieces: Piece[] = [];
  let text = "";
  const walker = document.createTreeWalker(
    paragraph,
    NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
    (node) => {
      if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT;
      if (node.matches(gaps)) text += "\n";
      return node.matches(`${gaps}, ${deleted}`)
        ? NodeFilter.FILTER_REJECT
        : NodeFilter.FILTER_SKIP;
    },
  );
  while (walker.nextNode()) {
    const node = walker.currentNode as Text;
    pieces.push({ node, start: text.length });
    text += node.data;
  }

  function rangeOf({ start, end }: Word): Range {
    const first = pieces.findLast((piece) => piece.start <= start)!;
    const last = pieces.findLast((piece) => piece.start < end)!;
    const range = document.createRange();
    range.setStart(first.node, start - first.start);
    range.setEnd(last.node, end - last.start);
    return range;
  }

  return {
    text,
    cursor: cursorIn(paragraph, pieces),
    rangeOf,
    select(word) {
      const { startContainer, startOffset, endContainer, endOffset } = rangeOf(word);
      getSelection()!.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
    },
  };
}

function cursorIn(paragraph: Element, pieces: Piece[]): number | undefined {
  const selection = getSelection()!;
  if (!selection.isCollapsed || !paragraph.contains(selection.focusNode)) return undefined;
  const cursor = selection.getRangeAt(0);
  const piece = pieces.findLast(({ node }) => cursor.comparePoint(node, 0) <= 0);
  if (!piece) return 0;
  const { node, start } = piece;
  return start + (node === cursor.endContainer ? cursor.endOffset : node.length);
}
