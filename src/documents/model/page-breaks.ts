// Where a page may end in the text of a document. On paper, browsers follow these rules, and on
// the editing page in the columns of text.

import type { ParagraphAttributes } from "./rich-document";

/** Of a table of contents. */
export const contentsClass = "tamwick-contents";

/** Browsers write a blank into the styles that they have changed. */
const keptParagraphs = `:is(p,h1,h2,h3,h4,h5,h6,pre):is([style*="break-inside:avoid"],[style*="break-inside: avoid"])`;
const allLines = 999; // more than a page has

export function paragraphBreakCss({ keepNext, keepLines }: ParagraphAttributes): string[] {
  return [...(keepNext ? ["break-after:avoid"] : []), ...(keepLines ? ["break-inside:avoid"] : [])];
}

/**
 * For the text inside the elements that `selector` matches. Where a browser is told to avoid
 * breaks in a paragraph, it forgets that what stands before has to stay with it. So such a
 * paragraph has to have all its lines at the end of a page, or none.
 */
export function pageBreakCss(selector: string): string {
  return `${selector} ${keptParagraphs}{break-inside:auto!important;orphans:${allLines}!important}
${selector} :is(h1,h2,h3,h4,h5,h6){break-after:avoid}
${selector} :is(tr,figure,.${contentsClass} p){break-inside:avoid}`;
}
