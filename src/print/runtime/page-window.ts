// Keeps only the next few blocks of a document laid out while its pages are made one by one.

import type { MeasuredPaper } from "./measured-paper";
import { breakPage, firstBeyond, type Place } from "./page-end";

const pagesAhead = 2; // what follows a page has a say in where it ends

export class PageWindow {
  readonly #paper: MeasuredPaper;
  /** Holds the blocks of the text: the content, or the element that gives it columns. */
  readonly #text: HTMLElement;
  /** The last page of each block while no page has notes. */
  readonly #lastPages = new Map<Element, number>();
  /** The page begins with it. */
  #start: HTMLElement | undefined;

  constructor(paper: MeasuredPaper) {
    this.#paper = paper;
    const [first] = paper.content.children;
    const hasColumns = first && getComputedStyle(first).columnCount !== "auto";
    this.#text = hasColumns ? (first as HTMLElement) : paper.content;
    for (const block of this.#text.children) {
      const last = [...block.getClientRects()].at(-1);
      if (last) this.#lastPages.set(block, paper.pageOf(last));
    }
  }

  get blocks(): Iterable<Element> {
    return this.#text.children;
  }

  /** The page on the screen, counted from the first that is laid out. */
  get page(): number {
    return this.#start ? this.#paper.pageOf(this.#start.getClientRects()[0]!) : 0;
  }

  /** What comes first behind the page. */
  end(): Place | undefined {
    const { page } = this;
    return firstBeyond(this.#text.children, (part) => this.#paper.pageOf(part) > page);
  }

  /** Whether nothing found room on the page. */
  isEmpty(end: Place | undefined): boolean {
    if (!end || !this.#start || "text" in end) return false;
    return end.block === this.#start || end.block === this.#start.nextElementSibling;
  }

  /** Goes on with the page that begins there. */
  moveTo(place: Place) {
    this.#start = breakPage(place);
    let block: Element = this.#start;
    for (; block !== this.#text; block = block.parentElement!) {
      // Columns of a table are as wide as all of its rows need.
      if (block.closest("table") && !(block instanceof HTMLTableElement)) continue;
      hideBefore(block);
      if (block.parentElement === this.#text) this.#showAfter(block);
    }
  }

  /** For notes that go on when the text has ended. */
  addPage() {
    const last = document.createElement("div");
    last.style.height = "1px";
    this.#text.append(last);
    this.moveTo({ block: last });
  }

  showAll() {
    for (const block of this.#paper.content.querySelectorAll(`[${away}]`))
      block.removeAttribute(away);
  }

  #showAfter(start: Element) {
    let last: number | undefined;
    for (let block: Element | null = start; block; block = block.nextElementSibling) {
      const page = this.#lastPages.get(block);
      last ??= page;
      if (last !== undefined && page !== undefined && page > last + pagesAhead) {
        hideAfter(block);
        return;
      }
      block.removeAttribute(away);
    }
  }
}

const away = "data-tamwick-away";

/** Those before a hidden one are hidden, too. */
function hideBefore(block: Element) {
  let before = block.previousElementSibling;
  for (; before && !before.hasAttribute(away); before = before.previousElementSibling)
    before.setAttribute(away, "");
}

function hideAfter(block: Element) {
  let after = block.nextElementSibling;
  for (; after && !after.hasAttribute(away); after = after.nextElementSibling)
    after.setAttribute(away, "");
}
