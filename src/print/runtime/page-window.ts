// Keeps only the next few blocks of a document laid out while its pages are made one by one.

import { allowBreak, breakColumn, breakPage, columns, endHeading } from "./break-page";
import { hasFixedColumns } from "./long-table";
import type { MeasuredPaper } from "./measured-paper";
import { forcedBreaks } from "./page-edges";
import { firstBeyond, firstBlock, holdsBlocks, isStartOf, type Place } from "./page-end";

const pagesAhead = 2; // what follows a page has a say in where it ends

export class PageWindow {
  readonly #paper: MeasuredPaper;
  /** Where blocks would stand if no page had notes. */
  readonly #pages = new Map<Element, { first: number; last: number }>();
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

  /**
   * The first of the blocks on the page that hold no others. It stays there, whatever is cut.
   * Nothing on the first page of the document.
   */
  get start(): HTMLElement | undefined {
    return this.#start && firstBlock(this.#start);
  }

  /** The page on the screen, counted from the first that is laid out. */
  get page(): number {
    return this.#start ? this.#paper.pageOf(this.#start.getClientRects()[0]!) : 0;
  }

  /** What comes first behind the page. */
  end(page = this.page): Place | undefined {
    return firstBeyond(this.#paper.content.children, (part) => this.#paper.pageOf(part) > page);
  }

  /** Cuts tables where a merged cell goes on in another column of the page. False without one. */
  endColumns(tables: readonly HTMLTableElement[]): boolean {
    const { page } = this;
    let isCut = false;
    for (const table of tables) while (this.#endColumn(table, page)) isCut = true;
    return isCut;
  }

  /** The table is what begins in the next column then. */
  #endColumn(table: HTMLTableElement, page: number): boolean {
    const [first, next] = table.getClientRects();
    if (!next || [first!, next].some((part) => this.#paper.pageOf(part) !== page)) return false;
    const place = firstBeyond([table], ({ left }) => left >= first!.right - 1);
    if (!place?.cells?.some(isMerged) || isStartOf(table, place)) return false;
    const isOnNextPage = this.#paper.pageOf(place.block.getClientRects()[0]!) > page;
    if (isOnNextPage) return false; // it stays there
    breakColumn(place);
    return true;
  }

  /** Whether not even the first block found room on the page. */
  isTooLow(end: Place | undefined): boolean {
    const first = this.#firstText();
    // The browser lets a picture reach beyond the page that it begins.
    if (first.tagName === "FIGURE") return first.offsetHeight > this.#paper.height;
    return end !== undefined && this.#hasNoRoom(first, end);
  }

  /** Whether the page ends before the block, and not because something there begins a page. */
  #hasNoRoom(block: HTMLElement, end: Place): boolean {
    return isStartOf(block, end) && forcedBreaks(end.block).every((each) => each === this.#start);
  }

  /** The height below the first block, on a page without notes. */
  readonly roomBelow = (): number => {
    const { content, pageHeight } = this.#paper;
    this.#paper.setHeight(pageHeight);
    const { bottom } = this.#firstText().getClientRects()[0]!;
    const used = Math.ceil(bottom - content.getBoundingClientRect().top);
    return Math.max(0, pageHeight - used);
  };

  /** Lets the first block begin on a page that is too low for all of it. False if it could already. */
  allowBreak(): boolean {
    return allowBreak(this.#firstText());
  }

  /** For a page that has no room for a line below the heading of its table. False without one. */
  endHeading(): boolean {
    return endHeading(this.#firstText().closest("table"));
  }

  #firstText(): HTMLElement {
    const start = this.#start ?? this.#paper.content.firstElementChild!;
    const next = start.matches(".page-break") && start.nextElementSibling;
    return firstBlock((next || start) as HTMLElement);
  }

  /** Begins with that page, counted from 0. All pages are shown. */
  moveToPage(page: number) {
    const start = this.end(page - 1);
    if (page > 0 && start) this.moveTo(start, page - 1);
  }

  /** Goes on with the page that begins there, behind the other one, which has to hold something. */
  moveTo(place: Place, before = this.page) {
    if (this.#start && this.#hasNoRoom(this.#start, place)) throw noRoom();
    const near = this.#pageNear(place.block);
    this.#lastShown = near.last + pagesAhead;
    const { start } = this;
    this.#start = this.#endPage(before, place);
    if (start === place.block && isEmpty(start)) throw noRoom();
    this.#pages.set(firstBlock(this.#start), near);
    this.limitColumns(this.#start.previousElementSibling);
    this.#showFromStart();
  }

  /** Cells that are cut may need more room than before: then the page ends earlier. */
  #endPage(page: number, place: Place): HTMLElement {
    const next = breakPage(place);
    const end = place.cells?.length ? this.end(page) : undefined;
    return end && !isStartOf(next, end) ? this.#endPage(page, end) : next;
  }

  /** Those at the end of the page never become longer than notes leave room for. */
  limitColumns(last = this.#paper.content.lastElementChild) {
    const { height, pageHeight } = this.#paper;
    if (height < pageHeight && last instanceof HTMLElement && last.matches(columns))
      last.style.height = `${height}px`;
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
    this.#show(block, this.#lastShown);
    for (; block !== this.#paper.content; block = block.parentElement!) {
      hideBefore(block);
      this.#showAfter(block, this.#lastShown);
    }
  }

  /** Of the block or what holds it. The rest of a block that was cut stands where it stood. */
  #pageNear(block: Element) {
    let known: Element | null = block;
    while (known && !this.#pages.has(known))
      known = known.previousElementSibling ?? known.parentElement;
    return known ? this.#pages.get(known)! : { first: 0, last: 0 };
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
  }
}

const noRoom = () =>
  new Error(
    "Something in this document has no room on a page. Choose larger paper or smaller margins.",
  );

/** Of a block that was cut: nothing of it stands before the place. */
function isEmpty(block: HTMLElement): boolean {
  return block.textContent === "" && !block.querySelector("br, img, hr");
}

/** Whether the place is in a cell that reaches over several rows, also of a table in the cell. */
function isMerged({ block, cells = [] }: Place): boolean {
  return block.closest<HTMLTableCellElement>("td, th")!.rowSpan > 1 || cells.some(isMerged);
}

const away = "data-tamwick-away";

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
