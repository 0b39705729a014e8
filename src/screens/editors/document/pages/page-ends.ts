// Keeps the pages apart while their numbers show: each page break reaches to the top of the
// next page, and the paper is as long as its pages. Paragraphs out of sight have their last
// known heights, which hold while only text in sight is edited. Before anything else is
// measured, the whole text is laid out.

import type { Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { onOfficeFontsLoaded } from "./fonts-loaded";
import { breakHeights, pageCount, type Sheet } from "./sheet";

const noticeable = 0.25; // pixels; the browser rounds lengths

export class PageEnds {
  readonly #page: HTMLElement;
  readonly #editor: Editor;
  /** The editor forgets it before the page goes. */
  readonly #text: HTMLElement;
  readonly #setCount: (pages: number) => void;
  readonly #sizes = new ResizeObserver(() => this.#schedule());
  /** A page in the background is measured when it comes into view. */
  readonly #sight = new IntersectionObserver(() => this.#schedule());
  readonly #stopListening = onOfficeFontsLoaded(() => this.#forget());
  #sheet: Sheet | undefined;
  #zoom = 1;
  /** The text whose heights are known. */
  #measured: Node | undefined;
  #frame = 0;

  constructor(page: HTMLElement, editor: Editor, setCount: (pages: number) => void) {
    this.#page = page;
    this.#editor = editor;
    this.#text = editor.view.dom;
    this.#setCount = setCount;
    this.#sizes.observe(this.#text);
    this.#sight.observe(page);
    editor.on("update", this.#schedule);
  }

  /** For every change of how the page looks. */
  change(sheet: Sheet, zoom: number) {
    this.#sheet = sheet;
    this.#zoom = zoom;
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
    this.#page.style.minHeight = `${this.#sheet?.height}px`;
    this.#page.classList.remove("measured");
  }

  readonly #forget = () => {
    this.#measured = undefined;
    this.#schedule();
  };

  readonly #schedule = () => {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      this.#page.classList.remove("measured");
      if (this.#sheet && this.#page.checkVisibility()) this.#measure(this.#sheet);
    });
  };

  #measure(sheet: Sheet) {
    if (!this.#heightsAreKnown()) {
      // The browser notes the heights at the end of this frame.
      this.#page.classList.add("measured");
      this.#schedule();
    }
    this.#measured = this.#editor.state.doc;

    const pageTop = this.#page.getBoundingClientRect().top;
    const markers = this.#markers();
    const places = markers.map((marker) => {
      const { top, height } = marker.getBoundingClientRect();
      return { top: (top - pageTop) / this.#zoom, height: height / this.#zoom };
    });
    const notes = [...this.#page.querySelectorAll(".document-endnotes")].at(-1);
    const last = notes ?? this.#text;
    const end = (last.getBoundingClientRect().bottom - pageTop) / this.#zoom;

    let growth = 0;
    for (const [i, height] of breakHeights(places, sheet).entries()) {
      const change = height - places[i]!.height;
      growth += change;
      if (Math.abs(change) > noticeable) markers[i]!.style.height = `${height}px`;
    }
    const count = pageCount(end + growth, sheet);
    this.#page.style.minHeight = `${count * sheet.height}px`;
    this.#setCount(count);
  }

  #markers(): HTMLElement[] {
    return [...this.#text.querySelectorAll<HTMLElement>(".page-break-marker")];
  }

  #heightsAreKnown(): boolean {
    const { state, view } = this.#editor;
    if (!this.#measured) return false;
    const changed = changedBlocks(this.#measured, state.doc);
    if (!changed) return true;
    const { top, bottom } = this.#page.parentElement!.getBoundingClientRect();
    const box = (pos: number) => (view.nodeDOM(pos) as HTMLElement).getBoundingClientRect();
    return box(changed.first).bottom > top && box(changed.last).top < bottom;
  }
}

/** Where the first and the last block stand that are new in the text. */
function changedBlocks(before: Node, after: Node): { first: number; last: number } | undefined {
  let start = 0;
  let first = 0;
  while (start < after.childCount && before.maybeChild(start) === after.child(start))
    first += after.child(start++).nodeSize;

  let end = after.childCount;
  let last = after.content.size;
  const shift = before.childCount - after.childCount;
  while (end > start && before.maybeChild(end - 1 + shift) === after.child(end - 1))
    last -= after.child(--end).nodeSize;
  return end > start ? { first, last: last - after.child(end - 1).nodeSize } : undefined;
}
