// The pages of a worksheet are planned, and each is to fill one sheet of paper.

import type { PaginationResult } from "./print-document";

/** Fails when the browser made more or fewer pages of the plan. */
export function checkPrintedPages(pdf: Uint8Array, { pages, worksheet }: PaginationResult): void {
  if (worksheet && countPages(pdf) !== pages)
    throw new Error(
      "The worksheet page layout changed during rendering. Adjust the print area, titles or scale.",
    );
}

/** The browser writes a tree of pages. Its root counts all of them. */
function countPages(pdf: Uint8Array): number {
  const text = new TextDecoder("latin1").decode(pdf);
  const counts = text.matchAll(/<<\/Type \/Pages\s\/Count (\d+)/g);
  return Math.max(0, ...Array.from(counts, ([, count]) => Number(count)));
}
