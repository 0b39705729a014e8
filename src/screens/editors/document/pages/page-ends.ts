// Draws the page ends that paper has into the text, which is one long sheet here. They are asked
// for whenever typing pauses; until the answer comes, each stays with the words it stood at. A
// page break reaches to the top of the next page.

import { countedBlocks } from "../../../../print/runtime/page-starts";
import { onOfficeFontsLoaded } from "../../fonts-loaded";
import type { OpenDocument } from "../open-document";
import { HiddenPaper } from "./hidden-paper";
import { keepView } from "./keep-view";

const pageBreak = ".page-break-marker";
const pauseInTyping = 300; // ms
const noticeable = 0.25; // pixels; the browser rounds lengths
const numberHeight = 18;

/** All lengths are in pixels, without zoom. */
export type Sheet = {
  height: number; // of one page
  top: number; // margins
  bottom: number;
};

/** In columns it stands beside the one in which the page ends. */
export type PageNumber = { top: number; left?: number };

type PageLook = { sheet: Sheet; zoom: number };
type ShownStart = {
  block: Element;
  offset: number;
  before?: Element; // the last block of the page before
};

/** How far above the end of the paper a number stands in its lower margin. */
export function numberAboveEnd({ bottom }: Sheet): number {
  return Math.max(numberHeight, bottom / 2);
}

export class PageEnds {
  readonly #overlay: HTMLElement;
  readonly #page: HTMLElement;
  readonly #document: OpenDocument;
  /** The editor forgets it before the page goes. */
  readonly #text: HTMLElement;
  readonly #setNumbers: (numbers: PageNumber[]) => void;
  readonly #sizes = new ResizeObserver(() => this.#schedule());
  readonly #stopListening = onOfficeFontsLoaded(() => this.#schedule());
  #look: PageLook | undefined;
  #paper: HiddenPaper | undefined;
  /** As far as the paper has answered. */
  #starts: ShownStart[] | undefined;
  #isOutdated = true;
  #isAsking = false;
  #frame = 0;
  #pause: ReturnType<typeof setTimeout> | undefined;

  constructor(
    overlay: HTMLElement,
    document: OpenDocument,
    setNumbers: (numbers: PageNumber[]) => void,
  ) {
    this.#overlay = overlay;
    this.#page = overlay.parentElement!;
    this.#document = document;
    this.#text = document.editor.view.dom;
    this.#setNumbers = setNumbers;
    this.#sizes.observe(this.#text);
    document.editor.on("update", this.#waitForPause);
  }

  /** For every change of how the text looks. */
  change(look: PageLook) {
    this.#look = look;
    this.#isOutdated = true;
    this.#schedule();
  }

  /** Leaves the page as it is without numbers. */
  end() {
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#pause);
    this.#sizes.disconnect();
    this.#document.editor.off("update", this.#waitForPause);
    this.#stopListening();
    this.#endPaper();
    for (const marker of this.#markers()) marker.style.height = "";
    this.#page.style.minHeight = `${this.#look?.sheet.height}px`;
    this.#look = undefined;
  }

  readonly #waitForPause = () => {
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => {
      this.#isOutdated = true;
      this.#schedule();
    }, pauseInTyping);
  };

  #schedule() {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      if (!this.#look) return;
      if (!this.#page.checkVisibility()) return this.#rest();
      this.#draw(this.#look);
      if (this.#isOutdated && !this.#isAsking) void this.#ask();
      this.#overlay.ariaBusy = `${this.#isAsking}`;
    });
  }

  /** In the background, until the page has a size again. */
  #rest() {
    this.#isOutdated ||= this.#isAsking;
    this.#endPaper();
  }

  #endPaper() {
    this.#paper?.end();
    this.#paper = undefined;
  }

  /** One layout at a time: what was edited meanwhile comes next, as it stands then. */
  async #ask() {
    this.#isOutdated = false;
    this.#isAsking = true;
    const endnotes = this.#page.querySelector("[data-begins-page]");
    const blocks = [...this.#text.querySelectorAll(countedBlocks), ...(endnotes ? [endnotes] : [])];
    this.#paper ??= new HiddenPaper();
    const starts = await this.#paper.starts(this.#document.model);
    this.#isAsking = false;
    if (starts)
      this.#starts = starts.flatMap(({ block, offset }) => {
        const shown = blocks[block];
        return shown ? { block: shown, offset, before: blocks[block - 1] } : [];
      });
    else this.#endPaper();
    this.#schedule();
  }

  #markers(): HTMLElement[] {
    return [...this.#text.querySelectorAll<HTMLElement>(pageBreak)];
  }

  /** Each page break begins a page, also one that the paper doesn't know yet. */
  #shownStarts(): ShownStart[] {
    const others = (this.#starts ?? []).filter(
      ({ block }) => block.isConnected && !block.matches(pageBreak),
    );
    const breaks = this.#markers().map((block): ShownStart => ({ block, offset: 0 }));
    return [...others, ...breaks].toSorted((a, b) => {
      if (a.block === b.block) return a.offset - b.offset;
      const place = a.block.compareDocumentPosition(b.block);
      return place & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1;
    });
  }

  #draw(look: PageLook) {
    const numbers = this.#text.closest(".in-columns")
      ? this.#numbersBesideColumns(look)
      : this.#numbersBelowPages(look);
    if (this.#starts) this.#setNumbers(numbers);
  }

  /** The browser lets page breaks reach to the columns of the next page. */
  #numbersBesideColumns({ sheet, zoom }: PageLook): PageNumber[] {
    for (const marker of this.#markers()) marker.style.height = "";
    this.#page.style.minHeight = `${sheet.height}px`;
    const page = this.#page.getBoundingClientRect();
    const numbers = this.#shownStarts().map((start): PageNumber => {
      const { bottom, right } = endBefore(start, zoom);
      const top = (bottom - page.top) / zoom - numberHeight;
      return right === undefined ? { top } : { top, left: (right - page.left) / zoom };
    });
    return [...numbers, { top: sheet.height - numberAboveEnd(sheet) }];
  }

  #numbersBelowPages({ sheet, zoom }: PageLook): PageNumber[] {
    const pageTop = this.#page.getBoundingClientRect().top;
    const numbers: PageNumber[] = [];
    const heights = new Map<HTMLElement, number>();
    let textTop = sheet.top; // of the page, before any break has grown
    let moved = 0; // by their growth
    for (const { block, offset } of this.#shownStarts()) {
      const { top: blockTop, height: blockHeight } = block.getBoundingClientRect();
      const top = (blockTop - pageTop) / zoom + Math.min(offset, blockHeight / zoom);
      if (block.matches(pageBreak)) {
        const height = blockHeight / zoom;
        let end = textTop - sheet.top + sheet.height;
        while (end + sheet.top < top - 1) end += sheet.height; // what the paper hasn't told yet
        const grown = end + sheet.top - top;
        heights.set(block as HTMLElement, grown);
        numbers.push({ top: end - numberAboveEnd(sheet) + moved });
        moved += grown - height;
        textTop = top + height;
      } else {
        numbers.push({ top: top - numberHeight + moved });
        textTop = top;
      }
    }
    const isNew = ([marker, height]: [HTMLElement, number]) =>
      Math.abs(height - marker.getBoundingClientRect().height / zoom) > noticeable;
    if ([...heights].some(isNew))
      keepView(this.#text, () => {
        for (const [marker, height] of heights) marker.style.height = `${height}px`;
      });
    const end = textTop - sheet.top + sheet.height + moved;
    this.#page.style.minHeight = `${end}px`;
    return [...numbers, { top: end - numberAboveEnd(sheet) }];
  }
}

/** Where the last line of the page before ends, and the column in which it does. */
function endBefore({ block, offset, before }: ShownStart, zoom: number): PageEnd {
  if (block.matches(pageBreak)) return { bottom: endOfBroken(block, zoom) };
  // The page before is empty.
  if (offset === 0 && before?.matches(pageBreak))
    return { bottom: endOfBroken(before, zoom) + numberHeight * zoom };
  const parts = [...(offset > 0 ? block : (before ?? block)).getClientRects()];
  if (offset === 0) return parts.at(-1)!;
  const withinLine = (numberHeight / 2) * zoom; // lengths differ a little from those on paper
  let left = offset * zoom;
  for (const { top, bottom, right, height } of parts) {
    if (left - withinLine < height) return { bottom: Math.min(top + left, bottom), right };
    left -= height;
  }
  return parts.at(-1)!;
}

type PageEnd = { bottom: number; right?: number };

/** The foot of the page that the break ends. */
function endOfBroken(marker: Element, zoom: number): number {
  const below = Number.parseFloat(getComputedStyle(marker).marginBottom);
  return marker.getBoundingClientRect().bottom + below * zoom;
}
