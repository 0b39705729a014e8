// Shows where a page breaks before it is printed. Columns on the screen that are as wide and
// as high as the text of a page break where paper does.

import { contentId, measuredClass } from "../page/print-document";
import { columns } from "./break-page";

/** Of columns that stand far apart, so that nothing reaches from one into another. */
const leftmost = 5_000; // pixels

export class MeasuredPaper {
  readonly content: HTMLElement;
  readonly pageHeight: number; // of the text, in pixels
  readonly #pitch: number; // from one column to the next
  readonly #left: number;
  #height: number | undefined;

  constructor() {
    this.content = document.getElementById(contentId)!;
    this.content.classList.add(measuredClass);
    const { height, width, columnGap, paddingLeft, paddingRight } = getComputedStyle(this.content);
    this.pageHeight = Number.parseFloat(height);
    const [gap, before, after] = [columnGap, paddingLeft, paddingRight].map(Number.parseFloat);
    this.#pitch = Number.parseFloat(width) - before! - after! + gap!;
    this.#left = this.content.getBoundingClientRect().left;
    // Only a break between columns is one on the screen.
    for (const element of this.#breaking("page")) element.style.breakBefore = "column";
  }

  /** Ready for print. */
  end() {
    this.content.classList.remove(measuredClass);
    this.setHeight(undefined);
    for (const element of this.#breaking("column")) element.style.breakBefore = "page";
  }

  /** As it was set last. */
  get height(): number {
    return this.#height ?? this.pageHeight;
  }

  /** Makes every page lower, or as high as it is. */
  setHeight(pixels: number | undefined) {
    this.#height = pixels;
    this.content.style.height = pixels === undefined ? "" : `${pixels}px`;
  }

  /** Counted from 0, of the first page that is laid out. */
  pageOf({ left }: Pick<DOMRect, "left">): number {
    return Math.floor((left - this.#left + leftmost) / this.#pitch);
  }

  #breaking(value: string) {
    return this.content.querySelectorAll<HTMLElement>(
      `:is([style*="break-before: ${value}"],[style*="break-before:${value}"]):not(${columns} *)`,
    );
  }
}
