// Keeps only the next few blocks of a document laid out while its pages are made one by one.

import { beginBlocks, breakPage, columns } from "./break-page";
import { firstConnectedRow, fixColumns, hasFixedColumns } from "./long-table";
import type { MeasuredPaper } from "./measured-paper";
import { firstBeyond, holdsBlocks, type Place } from "./page-end";

const pagesAhead = 2; // what follows a page has a say in where it ends

export class PageWindow {
  readonly #paper: MeasuredPaper;
  /** Where blocks would stand if no page had notes. */
  readonly #pages = new Map<Element, { first: number; last: number }>();
  readonly #columnStarts: HTMLElement[] = []; // on pages with notes
  #start: HTMLElement | undefined;
  #lastShown = Infinity; // among those pages: blocks that would begin further on are hidden

  constructor(paper: MeasuredPaper) {
    this.#paper = paper;
    this.#notePages(paper.content);
  }

  #notePages(blocks: Element) {
    for (const block of blocks.children) {
      const parts = block.getClientRects();
      if (parts.length === 0) continue;
      const first = this.#paper.pageOf(parts[0]!);
      const last = this.#paper.pageOf(parts[parts.length - 1]!);
      this.#pages.set(block, { first, last });
      if (last > first && holdsBlocks(block)) this.#notePages(block);
      if (last > first + pagesAhead && block instanceof HTMLTableElement)
        for (const body of block.tBodies) this.#notePages(body);
    }
  }

  get blocks(): Iterable<Element> {
    return this.#paper.content.children;
  }

  /** What the page begins with. Nothing on the first page of the document. */
  get start(): HTMLElement | undefined {
    return this.#start;
  }

  /** The page on the screen, counted from the first that is laid out. */
  get page(): number {
    return this.#start ? this.#paper.pageOf(this.#start.getClientRects()[0]!) : 0;
  }

  /** What comes first behind the page. */
  end(): Place | undefined {
    const { page } = this;
    return firstBeyond(this.#paper.content.children, (part) => this.#paper.pageOf(part) > page);
  }

  /** Whether not even the first block found room on the page. */
  isTooLow(end: Place | undefined): boolean {
    if (!this.#start) return false;
    const first = firstBlock(this.#start);
    // The browser lets a picture reach beyond the page that it begins.
    if (first.tagName === "FIGURE") return first.offsetHeight > this.#paper.height;
    if (!end || "cells" in end || end.text || !first.matches(".page-break")) return false;
    return end.block === first.nextElementSibling;
  }

  /**
   * Lets each column of the page begin with what it begins with now, and gives the end of the page
   * anew. Where a page is as high as paper again, the browser makes its columns equally long, and
   * they could become longer than notes leave room for.
   */
  keepColumns(end: Place | undefined): Place | undefined {
    const container = this.#columns();
    if (!container) return end;
    const starts: HTMLElement[] = [];
    for (const isBeyond of this.#laterColumns(container)) {
      const place = firstBeyond(container.children, isBeyond);
      const blocks = place ? beginBlocks(place) : [];
      for (const block of blocks) block.style.breakBefore = "column";
      starts.push(...blocks);
    }
    const endOfPage = this.end();
    // What is cut at the end of the page would hand the break on to its rest.
    for (const start of starts) start.style.breakBefore = "";
    this.#columnStarts.push(...starts);
    return endOfPage;
  }

  /** What holds the columns of the page. */
  #columns(): Element | undefined {
    const containers = this.#paper.content.querySelectorAll(columns);
    return Array.from(containers).find((container) => this.#partOnPage(container));
  }

  #partOnPage(block: Element): DOMRect | undefined {
    const { page } = this;
    return Array.from(block.getClientRects()).find((part) => this.#paper.pageOf(part) === page);
  }

  /** For each column but the first one, whether something stands in it or further on. */
  #laterColumns(container: Element): ((part: DOMRect) => boolean)[] {
    const { left, width } = this.#partOnPage(container)!;
    const { columnCount, columnGap } = getComputedStyle(container);
    const gap = Number.parseFloat(columnGap);
    const pitch = (width + gap) / Number(columnCount);
    return Array.from({ length: Number(columnCount) - 1 }, (_, i) => {
      const before = left + (i + 1) * pitch - gap / 2;
      return (part) => part.left > before;
    });
  }

  /** Goes on with the page that begins there. */
  moveTo(place: Place) {
    const near = this.#pageNear(place.block);
    this.#lastShown = near.last + pagesAhead;
    const starts = breakPage(place);
    [this.#start] = starts;
    const next = this.#start!.nextElementSibling;
    // The rest of a table that was cut in two.
    if (next && !this.#pages.has(next))
      this.#pages.set(next, { first: near.first, last: Infinity });
    if ("cells" in place && starts.length > 0) hideInCells(place.block, starts);
    this.#showFromStart();
  }

  /** For a page that ends with what is shown. False if that was all. */
  showMore(): boolean {
    if (this.#lastShown === Infinity) return false;
    this.#lastShown = Infinity;
    this.#showFromStart();
    return true;
  }

  #showFromStart() {
    let block: Element = this.#start!;
    for (; block !== this.#paper.content; block = block.parentElement!) {
      const first = this.#firstToShow(block);
      if (!first) continue;
      hideBefore(first);
      this.#showAfter(block, this.#lastShown);
    }
  }

  /** Nothing for parts of a table that all have to be there. */
  #firstToShow(block: Element): Element | undefined {
    const table = block.parentElement!.closest("table");
    if (!table) return block;
    // Its rows were noted because there are many.
    if (!(block instanceof HTMLTableRowElement && this.#pages.has(table.tBodies[0]!.rows[0]!)))
      return undefined;
    fixColumns(table);
    return firstConnectedRow(block);
  }

  /** Of the block or what holds it. The rest of a block that was cut stands where it stood. */
  #pageNear(block: Element) {
    let known: Element | null = block;
    while (known && !this.#pages.has(known))
      known = known.previousElementSibling ?? known.parentElement;
    const pages = known ? this.#pages.get(known)! : { first: 0, last: 0 };
    this.#pages.set(block, pages);
    return pages;
  }

  /** Those behind the block, as far as that page. Of a long list only its first items. */
  #showAfter(before: Element, lastShown: number) {
    let block = before.nextElementSibling;
    for (; block; block = block.nextElementSibling) {
      if (!this.#show(block, lastShown)) return;
    }
  }

  /** False for a block that stands further on: it is hidden with all behind it. */
  #show(block: Element, lastShown: number): boolean {
    const pages = this.#pages.get(block);
    if (pages && pages.first > lastShown) {
      hideFrom(block);
      return false;
    }
    block.removeAttribute(away);
    const first = pages && pages.last > pages.first ? this.#firstPart(block) : undefined;
    if (first && this.#show(first, lastShown)) this.#showAfter(first, lastShown);
    return true;
  }

  /** Nothing for a block that is only shown as a whole. */
  #firstPart(block: Element): Element | undefined {
    if (holdsBlocks(block)) return block.children[0];
    const isFixed = block instanceof HTMLTableElement && hasFixedColumns(block);
    const rows = isFixed ? block.tBodies[0]!.rows : [];
    const last = rows[rows.length - 1];
    return last && this.#pages.has(last) ? rows[0] : undefined;
  }

  /** For notes that go on when the text has ended. */
  addPage() {
    const last = document.createElement("div");
    last.style.height = "1px";
    this.#paper.content.append(last);
    this.moveTo({ block: last });
  }

  showAll() {
    for (const block of this.#paper.content.querySelectorAll(`[${away}]`))
      block.removeAttribute(away);
    for (const start of this.#columnStarts) start.style.breakBefore = "column";
  }
}

function firstBlock(block: HTMLElement): HTMLElement {
  const first = holdsBlocks(block) && block.firstElementChild;
  return first ? firstBlock(first as HTMLElement) : block;
}

const away = "data-tamwick-away";

/**
 * What earlier pages hold of a row. Else each cell would need another number of pages for it
 * whenever pages become lower.
 */
function hideInCells(row: HTMLElement, starts: readonly HTMLElement[]) {
  fixColumns(row.closest("table")!);
  for (const cell of row.children) {
    const start = starts.find((start) => cell.contains(start));
    if (!start) for (const block of cell.children) block.setAttribute(away, "");
    for (let block = start; block && block !== cell; block = block.parentElement!)
      hideBefore(block);
  }
}

/** Those before a hidden one are hidden, too. */
function hideBefore(block: Element) {
  let before = block.previousElementSibling;
  for (; before && !before.hasAttribute(away); before = before.previousElementSibling)
    before.setAttribute(away, "");
}

function hideFrom(first: Element) {
  let block: Element | null = first;
  for (; block && !block.hasAttribute(away); block = block.nextElementSibling)
    block.setAttribute(away, "");
}
