// Finds what begins the next page on paper, among blocks that stand below one another: whole
// lines, at least two of a paragraph, whole rows and pictures, and headings with what follows.

import type { Node } from "@tiptap/pm/model";
import type { EditorView } from "@tiptap/pm/view";

const fewestLines = 2; // of a paragraph, at the end of a page and at the beginning of the next
const rounding = 0.5; // pixels

/** In pixels on the screen, as is the place where the text of the page has to end. */
export function nextPageTop(view: EditorView, limit: number, zoom: number): number | undefined {
  return topAmong([...view.dom.children]);

  /** Nothing when all blocks fit, or when the first one begins the page. */
  function topAmong(blocks: Element[]): number | undefined {
    let at = firstIndex(blocks, (block) => placeOf(block).bottom > limit + rounding);
    const block = blocks[at];
    if (!block) return undefined;
    const cut = topWithin(block);
    if (cut !== undefined) return cut;
    while (at > 0 && staysWithNext(blocks[at - 1]!)) at -= 1;
    return at > 0 ? placeOf(blocks[at]!).top : undefined;
  }

  function topWithin(block: Element): number | undefined {
    if (placeOf(block).top >= limit) return undefined;
    if (isText(block)) return lineTop(block);
    if (block instanceof HTMLTableElement) return topAmong([...block.rows]);
    const holdsBlocks = /^(?:UL|OL|LI|BLOCKQUOTE)$/.test(block.tagName);
    return holdsBlocks ? topAmong([...block.children]) : undefined;
  }

  function lineTop(block: Element): number | undefined {
    if (nodeOf(block).attrs.keepLines) return undefined;
    const { lineHeight, paddingTop, paddingBottom } = getComputedStyle(block);
    const [line, above, below] = [lineHeight, paddingTop, paddingBottom].map(
      (length) => Number.parseFloat(length) * zoom,
    );
    const { top, bottom } = placeOf(block);
    const lines = Math.round((bottom - top - above! - below!) / line!);
    const fitting = Math.floor((limit + rounding - top - above!) / line!);
    if (fitting < fewestLines) return undefined;
    // Of three lines the last one goes alone.
    const before = Math.max(fewestLines, Math.min(fitting, lines - fewestLines));
    return top + above! + before * line!;
  }

  /** Measured lines are drawn a little lower or higher than they take room. */
  function placeOf(block: Element): { top: number; bottom: number } {
    const { top, bottom } = block.getBoundingClientRect();
    const moved = isText(block) ? (Number.parseFloat(getComputedStyle(block).top) || 0) * zoom : 0;
    return { top: top - moved, bottom: bottom - moved };
  }

  function staysWithNext(block: Element): boolean {
    return /^H[1-6]$/.test(block.tagName) || (isText(block) && !!nodeOf(block).attrs.keepNext);
  }

  function nodeOf(block: Element): Node {
    return view.state.doc.resolve(view.posAtDOM(block, 0)).parent;
  }
}

const isText = ({ tagName }: Element) => /^(?:P|H[1-6]|PRE)$/.test(tagName);

/** The first block that passes, where all behind it do. */
function firstIndex(blocks: Element[], passes: (block: Element) => boolean): number {
  let from = 0;
  let to = blocks.length;
  while (from < to) {
    const middle = (from + to) >> 1;
    if (passes(blocks[middle]!)) to = middle;
    else from = middle + 1;
  }
  return from;
}
