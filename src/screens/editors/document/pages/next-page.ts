// Finds what begins the next page on paper, among blocks that stand below one another: whole
// lines, at least two of a paragraph, whole rows and pictures, and headings with what follows.

import type { Node } from "@tiptap/pm/model";
import type { EditorView } from "@tiptap/pm/view";
import { textBlocks } from "./text-block-view";

const fewestLines = 2; // of a paragraph, at the end of a page and at the beginning of the next
const rounding = 0.5; // pixels

/**
 * Looks through the text as it stands now. All places are in pixels on the screen. There may be
 * hundreds of pages: nothing here asks for the style of a block that no page ends in.
 */
export class PageFinder {
  readonly #blocks: Element[];
  readonly #nodes: ReadonlyMap<Element, Node>;
  readonly #zoom: number;
  #start = 0; // of the page
  #first = 0; // of its blocks, or one before it
  #at = 0; // the block in which it ends

  constructor(view: EditorView, zoom: number) {
    this.#blocks = [...view.dom.children];
    this.#nodes = new Map(Array.from(textBlocks(view).all, ({ dom, node }) => [dom, node]));
    this.#zoom = zoom;
  }

  /**
   * The top of what no longer fits above the limit. Nothing when all the text does. To be asked
   * for one page after the other, as often as need be.
   */
  nextTop(start: number, limit: number): number | undefined {
    if (start !== this.#start) this.#first = this.#at;
    this.#start = start;
    const end = limit - this.#headingAbove(start);
    const isBeyond = (block: Element) => this.#placeOf(block).bottom > end + rounding;
    this.#at = firstIndex(this.#blocks, isBeyond, this.#first);
    return this.#topFrom(this.#blocks, this.#at, end);
  }

  /** A table that goes on over several pages has its heading on each of them. */
  #headingAbove(start: number): number {
    const table = this.#blocks[this.#first];
    if (!(table instanceof HTMLTableElement)) return 0;
    const { top, bottom } = table.getBoundingClientRect();
    if (start <= top + rounding || start >= bottom - rounding) return 0;
    const rows = [...table.rows];
    const body = rows.find(({ cells }) => [...cells].some(({ tagName }) => tagName === "TD"));
    return body ? body.getBoundingClientRect().top - top : 0;
  }

  #topAmong(blocks: Element[], limit: number): number | undefined {
    const isBeyond = (block: Element) => this.#placeOf(block).bottom > limit + rounding;
    return this.#topFrom(blocks, firstIndex(blocks, isBeyond), limit);
  }

  /** The page ends in that block or before it. Nothing also when the first one begins the next. */
  #topFrom(blocks: Element[], at: number, limit: number): number | undefined {
    const block = blocks[at];
    if (!block) return undefined;
    const cut = this.#topWithin(block, limit);
    if (cut !== undefined) return cut;
    while (at > 0 && this.#staysWithNext(blocks[at - 1]!)) at -= 1;
    return at > 0 ? this.#placeOf(blocks[at]!).top : undefined;
  }

  #topWithin(block: Element, limit: number): number | undefined {
    if (this.#placeOf(block).top >= limit) return undefined;
    if (isText(block)) return this.#lineTop(block, limit);
    if (block instanceof HTMLTableElement) return this.#topAmong([...block.rows], limit);
    const holdsBlocks = /^(?:UL|OL|LI|BLOCKQUOTE)$/.test(block.tagName);
    return holdsBlocks ? this.#topAmong([...block.children], limit) : undefined;
  }

  #lineTop(block: HTMLElement, limit: number): number | undefined {
    if (this.#nodes.get(block)?.attrs.keepLines) return undefined;
    const { lineHeight, paddingTop, paddingBottom } = getComputedStyle(block);
    const [line, above, below] = [lineHeight, paddingTop, paddingBottom].map(
      (length) => Number.parseFloat(length) * this.#zoom,
    );
    const { top, bottom } = this.#placeOf(block);
    const lines = Math.round((bottom - top - above! - below!) / line!);
    const fitting = Math.floor((limit + rounding - top - above!) / line!);
    if (fitting < fewestLines) return undefined;
    // Of three lines the last one goes alone.
    const before = Math.max(fewestLines, Math.min(fitting, lines - fewestLines));
    return top + above! + before * line!;
  }

  /** Measured lines are drawn a little lower or higher than they take room. */
  #placeOf(block: Element): { top: number; bottom: number } {
    const { top, bottom } = block.getBoundingClientRect();
    const offset = isText(block) ? block.style.getPropertyValue("--tamwick-line-offset") : "";
    const moved = (Number.parseFloat(offset) || 0) * this.#zoom;
    return { top: top - moved, bottom: bottom - moved };
  }

  #staysWithNext(block: Element): boolean {
    return /^H[1-6]$/.test(block.tagName) || !!this.#nodes.get(block)?.attrs.keepNext;
  }
}

function isText(block: Element): block is HTMLElement {
  return /^(?:P|H[1-6]|PRE)$/.test(block.tagName);
}

/** The first block that passes, where all behind it do. It is looked for near the beginning first. */
function firstIndex(blocks: Element[], passes: (block: Element) => boolean, beginning = 0): number {
  let from = beginning;
  let to = beginning;
  for (let step = 8; to < blocks.length && !passes(blocks[to]!); step *= 2) {
    from = to + 1;
    to = Math.min(to + step, blocks.length);
  }
  while (from < to) {
    const middle = (from + to) >> 1;
    if (passes(blocks[middle]!)) to = middle;
    else from = middle + 1;
  }
  return from;
}
