// Keeps the pages apart while their numbers show: each page break reaches to the top of the
// next page, and the paper is as long as its pages. In a long document, paragraphs out of
// sight are not laid out; they have the heights that their copies have beside the page.

import type { Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { onOfficeFontsLoaded } from "../../fonts-loaded";
import { FootRoom } from "./foot-room";
import { keepView } from "./keep-view";
import { measureHeights } from "./measure-heights";
import { PageFinder, placeOf } from "./next-page";
import { betweenColumns } from "./page-style";
import { layOutPages, type PageStop, type Sheet } from "./sheet";
import { textBlocks, type TextBlockView } from "./text-block-view";

const pageBreak = ".page-break-marker";
const pauseInTyping = 200; // ms
const noticeable = 0.25; // pixels; the browser rounds lengths

type PageLook = { sheet: Sheet; zoom: number; isLong: boolean };

export class PageEnds {
  readonly #page: HTMLElement;
  readonly #editor: Editor;
  /** The editor forgets it before the page goes. */
  readonly #text: HTMLElement;
  readonly #blocks: ReadonlySet<TextBlockView>;
  readonly #setNumbers: (tops: number[]) => void;
  readonly #sizes = new ResizeObserver(() => this.#schedule());
  /** A page in the background is measured when it comes into view. */
  readonly #sight = new IntersectionObserver(() => this.#schedule());
  readonly #stopListening = onOfficeFontsLoaded(() => this.#forget());
  #look: PageLook | undefined;
  /** The text of each paragraph whose height is known. */
  #measured = new WeakMap<TextBlockView, Node>();
  #frame = 0;
  #pause: ReturnType<typeof setTimeout> | undefined;

  constructor(page: HTMLElement, editor: Editor, setNumbers: (tops: number[]) => void) {
    this.#page = page;
    this.#editor = editor;
    this.#text = editor.view.dom;
    this.#blocks = textBlocks(editor.view).all;
    this.#setNumbers = setNumbers;
    this.#sizes.observe(this.#text);
    this.#sight.observe(page);
    editor.on("update", this.#waitForPause);
  }

  /** For every change of how the text looks. */
  change(look: PageLook) {
    this.#look = look;
    this.#forget();
  }

  /** Leaves the page as it is without numbers. */
  end() {
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#pause);
    this.#sizes.disconnect();
    this.#sight.disconnect();
    this.#editor.off("update", this.#waitForPause);
    this.#stopListening();
    for (const marker of this.#markers()) marker.style.height = "";
    for (const block of this.#blocks) block.keepHeight(undefined);
    this.#page.style.minHeight = `${this.#look?.sheet.height}px`;
  }

  #forget() {
    this.#measured = new WeakMap();
    this.#schedule();
  }

  readonly #schedule = () => {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      if (this.#look && this.#page.checkVisibility()) this.#measure(this.#look);
    });
  };

  /** New lines are measured at once, as the text grows. What else moves a page end may wait. */
  readonly #waitForPause = () => {
    clearTimeout(this.#pause);
    this.#pause = setTimeout(this.#schedule, pauseInTyping);
  };

  #measure({ sheet, zoom, isLong }: PageLook) {
    if (isLong) this.#measureHeights(zoom);

    const pageTop = this.#page.getBoundingClientRect().top;
    const boxOf = (element: Element) => {
      const { top, height } = element.getBoundingClientRect();
      return { top: (top - pageTop) / zoom, height: height / zoom };
    };
    const text = boxOf(this.#text);
    const textEnd = text.top + text.height;
    const stops = this.#stops().map((element): PageStop => {
      if (element.matches(pageBreak)) return { ...boxOf(element), isBreak: true };
      // Paper keeps the space above what begins a new page by itself.
      const space = Number.parseFloat(getComputedStyle(element).marginTop);
      const top = (placeOf(element, zoom).top - pageTop) / zoom - space;
      return { top, height: 0, isBreak: false };
    });
    const endnotes = this.#page.querySelector("[data-begins-page]");
    if (endnotes) {
      const { top, height } = boxOf(endnotes);
      stops.push({ top: textEnd, height: top - textEnd, isBreak: false });
      stops.push({ top: top + height, height: 0, isBreak: true });
    } else stops.push({ top: textEnd, height: 0, isBreak: true });

    const { textHeight } = sheet;
    const finder = new PageFinder(this.#text, zoom, textHeight * zoom);
    const isInColumns = this.#text.closest(".in-columns") !== null;
    const footRoom = new FootRoom(this.#page, textHeight, boxOf);
    const onScreen = (place: number) => place * zoom + pageTop;
    const pages = layOutPages(stops, sheet, (start, stop) => {
      const limit = start + textHeight;
      if (start >= textEnd) return limit;
      if (isInColumns) return limit + betweenColumns;
      return footRoom.fit(start, (notes) => {
        const next = finder.nextTop(onScreen(start), onScreen(limit - notes), onScreen(stop));
        return next === undefined ? stop : (next - pageTop) / zoom;
      });
    });

    const markers = this.#markers();
    const heights = pages.heights.filter((_, i) => stops[i]!.isBreak).slice(0, markers.length);
    const isNew = (height: number, i: number) =>
      Math.abs(height - markers[i]!.getBoundingClientRect().height / zoom) > noticeable;
    if (heights.some(isNew))
      keepView(this.#text, () => {
        for (const [i, marker] of markers.entries()) marker.style.height = `${heights[i]}px`;
      });
    this.#page.style.minHeight = `${pages.end}px`;
    this.#setNumbers(pages.numbers);
  }

  #measureHeights(zoom: number) {
    const blocks = [...this.#blocks].filter(
      (block) => this.#measured.get(block) !== block.node && block.dom.parentElement === this.#text,
    );
    if (blocks.length === 0) return;
    const paragraphs = blocks.map(({ dom }) => dom);
    const { doc } = this.#editor.state;
    const heights = measureHeights(doc, paragraphs, this.#text.clientWidth, zoom);
    for (const [i, block] of blocks.entries()) {
      block.keepHeight(heights[i]);
      this.#measured.set(block, block.node);
    }
  }

  #markers(): HTMLElement[] {
    return [...this.#text.querySelectorAll<HTMLElement>(pageBreak)];
  }

  /** Whatever ends a page within the text, in its order. A paragraph may begin a new one. */
  #stops(): Element[] {
    const stops = this.#text.querySelectorAll(`${pageBreak}, [style*="break-before:page"]`);
    return [...stops].filter((stop) => stop.matches(pageBreak) || !this.#isFirst(stop));
  }

  /** Whether nothing stands above it in the whole text. Cells stand beside one another. */
  #isFirst(block: Element): boolean {
    if (block === this.#text) return true;
    if (block.previousElementSibling && !block.matches("tbody, td, th")) return false;
    return this.#isFirst(block.parentElement!);
  }
}
