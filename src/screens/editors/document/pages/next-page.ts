// Finds where pages end in the text, which is one long sheet here. On paper the browser ends
// them, by the rules of `documents/model/page-breaks`: at the last of the best places of a page.

import { holdsBlocks } from "../../../../print/runtime/page-end";

const fewestLines = 2; // of a paragraph, at the end of a page and at the beginning of the next
const rounding = 0.05; // pixels

/** A place where a page may end: at the top of what follows. */
type Place = { top: number; worth: number };

/** What a place is worth that parts blocks which belong together, or leaves a line alone. */
const parting = 1;
const lonely = 2;
const good = 3;

type Page = {
  start: number;
  end: number; // nothing reaches beyond it
};

/**
 * Looks through the text as it stands now. All places are in pixels on the screen. There may be
 * hundreds of pages: nothing here asks for the style of a block that is far from their ends.
 */
export class PageFinder {
  readonly #blocks: Element[];
  readonly #zoom: number;
  readonly #pageHeight: number; // of the text, in pixels on the screen
  #start = 0; // of the page
  #first = 0; // of its blocks

  constructor(text: Element, zoom: number, pageHeight: number) {
    this.#blocks = [...text.children];
    this.#zoom = zoom;
    this.#pageHeight = pageHeight;
  }

  /**
   * The top of what begins the next page, when this one ends at the limit at the latest. Nothing
   * when all the text fits, or all down to the stop. The start when nothing fits at all. To be
   * asked for one page after the other, as often as need be.
   */
  nextTop(start: number, limit: number, stop = Infinity): number | undefined {
    if (start !== this.#start) this.#first = this.#firstBeyond(this.#blocks, start, this.#first);
    this.#start = start;
    const page = { start, end: limit - this.#headingAbove(start) };
    if (stop <= page.end) return undefined;
    const last = this.#firstBeyond(this.#blocks, page.end, this.#first);
    const crossing = this.#blocks[last];
    if (!crossing || placeOf(crossing, this.#zoom).top >= stop - rounding) return undefined;

    // After a break, space may stand above the first block of a page. Nothing ends there.
    const earliest = Math.max(start, placeOf(this.#blocks[this.#first]!, this.#zoom).top);
    let best: Place = { top: start, worth: 0 };
    for (const place of this.#placesAmong(this.#blocks, last, page)) {
      if (place.top <= earliest + rounding) break;
      if (place.worth > best.worth) best = place;
      if (best.worth === good) break;
    }
    return best.top;
  }

  /** A table that goes on over several pages has its heading on each of them. */
  #headingAbove(start: number): number {
    const table = this.#blocks[this.#first];
    if (!(table instanceof HTMLTableElement)) return 0;
    return start <= table.getBoundingClientRect().top + rounding ? 0 : headingHeight(table);
  }

  /** From the last one up: at the tops of the blocks as far as that one, and within them. */
  *#placesAmong(blocks: Element[], last: number, page: Page): Iterable<Place> {
    for (let i = last; i >= 0; i -= 1) {
      yield* this.#placesWithin(blocks[i]!, page);
      if (i === 0) return;
      const worth = staysWithNext(blocks[i - 1]!) ? parting : good;
      yield { top: placeOf(blocks[i]!, this.#zoom).top, worth };
    }
  }

  *#placesWithin(block: Element, page: Page): Iterable<Place> {
    const { top, bottom } = placeOf(block, this.#zoom);
    if (top >= page.end) return;
    if (isText(block)) yield* this.#placesInText(block, page);
    else if (block instanceof HTMLTableElement) yield* this.#placesBelow([...block.rows], page);
    else if (holdsBlocks(block)) yield* this.#placesBelow([...block.children], page);
    else if (block instanceof HTMLTableRowElement) {
      // Its longest cell decides. Only a row that is longer than a page is cut with a good will.
      const ends = Array.from(block.cells, ({ lastElementChild }) =>
        lastElementChild ? lastElementChild.getBoundingClientRect().bottom : 0,
      );
      const longest = block.cells[ends.indexOf(Math.max(...ends))]!;
      const room = this.#pageHeight - headingHeight(block.closest("table")!);
      for (const { top: place, worth } of this.#placesBelow([...longest.children], page))
        yield { top: place, worth: bottom - top > room ? worth : parting };
    }
  }

  #placesBelow(blocks: Element[], page: Page): Iterable<Place> {
    const last = Math.min(this.#firstBeyond(blocks, page.end), blocks.length - 1);
    return this.#placesAmong(blocks, last, page);
  }

  /** The first block that reaches beyond the end. It is looked for near the beginning first. */
  #firstBeyond(blocks: Element[], end: number, beginning = 0): number {
    const isBeyond = (block: Element) => placeOf(block, this.#zoom).bottom > end + rounding;
    let from = beginning;
    let to = beginning;
    for (let step = 8; to < blocks.length && !isBeyond(blocks[to]!); step *= 2) {
      from = to + 1;
      to = Math.min(to + step, blocks.length);
    }
    while (from < to) {
      const middle = (from + to) >> 1;
      if (isBeyond(blocks[middle]!)) to = middle;
      else from = middle + 1;
    }
    return from;
  }

  *#placesInText(block: HTMLElement, { start, end }: Page): Iterable<Place> {
    const style = getComputedStyle(block);
    if (style.breakInside === "avoid") return;
    const pixels = (length: string) => Number.parseFloat(length) * this.#zoom;
    const { top, bottom } = placeOf(block, this.#zoom);
    const first = top + pixels(style.paddingTop);
    const height = bottom - pixels(style.paddingBottom) - first;
    const lines = Math.max(1, Math.round(height / pixels(style.lineHeight)));
    const line = height / lines; // lengths of styles are rounded in the layout
    const fitting = Math.min(lines, Math.floor((end + rounding - first) / line));
    const isCrossing = fitting < lines;
    const staysWhole = Number(style.orphans) > fewestLines;
    const placeAfter = (count: number, worth: number) => ({ top: first + count * line, worth });

    const before = Math.round((start - first) / line); // lines on earlier pages
    const most = staysWhole ? lines - 1 : lines - fewestLines;
    if (before > 0) {
      const count = Math.min(fitting, most);
      if (isCrossing) yield placeAfter(count > before ? count : fitting, good);
      return;
    }
    // Of three lines the last one goes alone.
    const count = Math.min(fitting, Math.max(most, Math.min(fewestLines, lines - 1)));
    if (count < 1) return;
    const isLonely = count < fewestLines || (lines - count < fewestLines && !isCrossing);
    yield placeAfter(count, staysWhole || isLonely ? lonely : good);
  }
}

/** Measured lines are drawn a little lower or higher than they take room. */
export function placeOf(block: Element, zoom: number): { top: number; bottom: number } {
  const { top, bottom } = block.getBoundingClientRect();
  const offset = isText(block) ? block.style.getPropertyValue("--tamwick-line-offset") : "";
  const moved = (Number.parseFloat(offset) || 0) * zoom;
  return { top: top - moved, bottom: bottom - moved };
}

function isText(block: Element): block is HTMLElement {
  return /^(?:P|H[1-6]|PRE)$/.test(block.tagName);
}

/** As the last one in a list does for the whole list. */
function staysWithNext(block: Element): boolean {
  if (block instanceof HTMLTableRowElement) return isHeading(block);
  if (getComputedStyle(block).breakAfter === "avoid") return true;
  const last = holdsBlocks(block) && block.lastElementChild;
  return last ? staysWithNext(last) : false;
}

const isHeading = ({ cells }: HTMLTableRowElement) =>
  Array.from(cells).every(({ tagName }) => tagName === "TH");

/** Of the rows that stand at the top of each page: none whose cells reach down into the others. */
function headingHeight(table: HTMLTableElement): number {
  const rows = [...table.rows];
  const count = rows.findIndex((row) => !isHeading(row));
  const reachesDown = rows
    .slice(0, Math.max(0, count))
    .some(({ cells }, i) => Array.from(cells).some(({ rowSpan }) => i + rowSpan > count));
  if (count <= 0 || reachesDown) return 0;
  return rows[count]!.getBoundingClientRect().top - table.getBoundingClientRect().top;
}
