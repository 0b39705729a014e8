// Draws the page ends that paper has into the text, which is one long sheet here. They are asked
// for whenever typing pauses; until the answer comes, each stays with the words it stood at. A
// page break reaches to the top of the next page.

import { countedBlocks, type PageStart } from "../../../../print/runtime/page-starts";
import { onOfficeFontsLoaded } from "../../fonts-loaded";
import type { OpenDocument } from "../open-document";
import { paperStarts } from "./hidden-paper";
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
type ShownStart = Omit<PageStart, "block"> & { block: Element };

/** How far above the end of the paper a number stands in its lower margin. */
export function numberAboveEnd({ bottom }: Sheet): number {
  return Math.max(numberHeight, bottom / 2);
}

export class PageEnds {
  readonly #page: HTMLElement;
  readonly #document: OpenDocument;
  /** The editor forgets it before the page goes. */
  readonly #text: HTMLElement;
  readonly #setNumbers: (numbers: PageNumber[]) => void;
  readonly #sizes = new ResizeObserver(() => this.#schedule());
  readonly #stopListening = onOfficeFontsLoaded(() => this.#schedule());
  #look: PageLook | undefined;
  #starts: ShownStart[] = [];
  #frame = 0;
  #pause: ReturnType<typeof setTimeout> | undefined;
  #edits = 0;

  constructor(
    page: HTMLElement,
    document: OpenDocument,
    setNumbers: (numbers: PageNumber[]) => void,
  ) {
    this.#page = page;
    this.#document = document;
    this.#text = document.editor.view.dom;
    this.#setNumbers = setNumbers;
    this.#sizes.observe(this.#text);
    document.editor.on("update", this.#waitForPause);
  }

  /** For every change of how the text looks. */
  change(look: PageLook) {
    this.#look = look;
    this.#schedule();
    void this.#ask();
  }

  /** Leaves the page as it is without numbers. */
  end() {
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#pause);
    this.#sizes.disconnect();
    this.#document.editor.off("update", this.#waitForPause);
    this.#stopListening();
    for (const marker of this.#text.querySelectorAll<HTMLElement>(pageBreak))
      marker.style.height = "";
    this.#page.style.minHeight = `${this.#look?.sheet.height}px`;
  }

  readonly #schedule = () => {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      if (this.#look && this.#page.checkVisibility()) this.#draw(this.#look);
    });
  };

  readonly #waitForPause = () => {
    this.#edits += 1;
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => void this.#ask(), pauseInTyping);
  };

  async #ask() {
    const edits = (this.#edits += 1);
    const endnotes = this.#page.querySelector("[data-begins-page]");
    const blocks = [...this.#text.querySelectorAll(countedBlocks), ...(endnotes ? [endnotes] : [])];
    const starts = await paperStarts(this.#document.model);
    if (!starts || edits !== this.#edits) return;
    this.#starts = starts.flatMap(({ block, offset }) => {
      const shown = blocks[block];
      return shown ? { block: shown, offset } : [];
    });
    this.#schedule();
  }

  #draw({ sheet, zoom }: PageLook) {
    const { top: pageTop, left: pageLeft } = this.#page.getBoundingClientRect();
    const isInColumns = this.#text.closest(".in-columns") !== null;
    const numbers: PageNumber[] = [];
    const heights = new Map<HTMLElement, number>();
    let textTop = sheet.top; // of the page, before any break has grown
    let moved = 0; // by their growth
    for (const { block, offset } of this.#starts) {
      if (!block.isConnected) continue;
      const place = placeOf(block, offset * zoom);
      const top = (place.top - pageTop) / zoom;
      if (block.matches(pageBreak)) {
        const height = block.getBoundingClientRect().height / zoom;
        let end = textTop - sheet.top + sheet.height;
        while (end + sheet.top < top) end += sheet.height; // what was typed since the answer
        const grown = end + sheet.top - top;
        heights.set(block as HTMLElement, grown);
        numbers.push({ top: end - numberAboveEnd(sheet) + moved });
        moved += grown - height;
        textTop = top + height;
      } else {
        const left = (place.right - pageLeft) / zoom;
        numbers.push({ top: top - numberHeight + moved, ...(isInColumns && { left }) });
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
    this.#setNumbers([...numbers, { top: end - numberAboveEnd(sheet) }]);
  }
}

/** Where the text of a block stands of which so much came before. Columns may cut it. */
function placeOf(block: Element, offset: number): { top: number; right: number } {
  let left = offset;
  for (const { top, right, height } of block.getClientRects()) {
    if (left < height) return { top: top + left, right };
    left -= height;
  }
  const { bottom, right } = block.getBoundingClientRect();
  return { top: bottom, right };
}
