// Keeps the pages apart while their numbers show: each page break reaches to the top of the
// next page, and the paper is as long as its pages. In a long document, paragraphs out of
// sight are not laid out; they have the heights that their copies have beside the page.

import type { Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { onOfficeFontsLoaded } from "../../fonts-loaded";
import { keepView } from "./keep-view";
import { measureHeights } from "./measure-heights";
import { breakHeights, pageCount, type Sheet } from "./sheet";
import { textBlocks, type TextBlockView } from "./text-block-view";

const noticeable = 0.25; // pixels; the browser rounds lengths

type PageLook = { sheet: Sheet; zoom: number; isLong: boolean };

export class PageEnds {
  readonly #page: HTMLElement;
  readonly #editor: Editor;
  /** The editor forgets it before the page goes. */
  readonly #text: HTMLElement;
  readonly #blocks: ReadonlySet<TextBlockView>;
  readonly #setCount: (pages: number) => void;
  readonly #sizes = new ResizeObserver(() => this.#schedule());
  /** A page in the background is measured when it comes into view. */
  readonly #sight = new IntersectionObserver(() => this.#schedule());
  readonly #stopListening = onOfficeFontsLoaded(() => this.#forget());
  #look: PageLook | undefined;
  /** The text of each paragraph whose height is known. */
  #measured = new WeakMap<TextBlockView, Node>();
  #frame = 0;

  constructor(page: HTMLElement, editor: Editor, setCount: (pages: number) => void) {
    this.#page = page;
    this.#editor = editor;
    this.#text = editor.view.dom;
    this.#blocks = textBlocks(editor.view).all;
    this.#setCount = setCount;
    this.#sizes.observe(this.#text);
    this.#sight.observe(page);
    editor.on("update", this.#schedule);
  }

  /** For every change of how the text looks. */
  change(look: PageLook) {
    this.#look = look;
    this.#forget();
  }

  /** Leaves the page as it is without numbers. */
  end() {
    cancelAnimationFrame(this.#frame);
    this.#sizes.disconnect();
    this.#sight.disconnect();
    this.#editor.off("update", this.#schedule);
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

  #measure({ sheet, zoom, isLong }: PageLook) {
    if (isLong) this.#measureHeights(zoom);

    const pageTop = this.#page.getBoundingClientRect().top;
    const markers = this.#markers();
    const places = markers.map((marker) => {
      const { top, height } = marker.getBoundingClientRect();
      return { top: (top - pageTop) / zoom, height: height / zoom };
    });
    const notes = [...this.#page.querySelectorAll(".document-endnotes")].at(-1);
    const last = notes ?? this.#text;
    const end = (last.getBoundingClientRect().bottom - pageTop) / zoom;

    const heights = breakHeights(places, sheet);
    const changes = heights.map((height, i) => height - places[i]!.height);
    if (changes.some((change) => Math.abs(change) > noticeable))
      keepView(this.#text, () => {
        for (const [i, marker] of markers.entries()) marker.style.height = `${heights[i]}px`;
      });
    const growth = changes.reduce((sum, change) => sum + change, 0);
    const count = pageCount(end + growth, sheet);
    this.#page.style.minHeight = `${count * sheet.height}px`;
    this.#setCount(count);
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
    return [...this.#text.querySelectorAll<HTMLElement>(".page-break-marker")];
  }
}
