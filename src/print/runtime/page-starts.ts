// Tells with which block each page begins, and how much of that block stands on earlier pages.

import { contentsClass } from "../../documents/model/page-breaks";
import type { MeasuredPaper } from "./measured-paper";

export type PageStart = {
  block: number; // among all that `countedBlocks` finds
  offset: number; // pixels
};

const kinds = `[data-tamwick-line-rule],pre,img:not(.ProseMirror-separator),hr,section:not(.${contentsClass}),[data-page-break]`;
/** The blocks that paper and the editing page have in the same order. None holds another one. */
export const countedBlocks = `:is(${kinds}):not(:scope section *),.${contentsClass} > *`;

const numberName = "data-tamwick-block";

/** Before pages are made: the parts of a block that is cut keep its number. */
export function numberBlocks(content: HTMLElement): void {
  for (const [i, block] of content.querySelectorAll(countedBlocks).entries())
    block.setAttribute(numberName, `${i}`);
}

/** Of all pages but the first. */
export function readPageStarts(paper: MeasuredPaper): PageStart[] {
  const starts: PageStart[] = [];
  const heights = new Map<number, number>(); // of what was read of each block
  let last = -1;
  for (const element of paper.content.querySelectorAll(`[${numberName}]`)) {
    const block = Number(element.getAttribute(numberName));
    const isCopy = block < last && element.closest("thead");
    if (isCopy) continue;
    last = Math.max(last, block);
    for (const part of element.getClientRects()) {
      const offset = heights.get(block) ?? 0;
      while (starts.length < paper.pageOf(part)) starts.push({ block, offset });
      heights.set(block, offset + part.height);
    }
  }
  return starts;
}
