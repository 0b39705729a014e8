// What room footnotes take at the foot of their pages on paper. On the screen, the texts of all
// of them stand behind the text.

const noteLine = 14.4; // pixels; print has 9 points, 1.2 times as high
const aboveNotes = 9; // with the line there
const mostForNotes = 0.7; // of a page; longer ones go on at the next

type TopOf = (element: Element) => number;

export class FootRoom {
  readonly #notes: { top: number; height: number }[]; // where their numbers stand

  constructor(page: HTMLElement, topOf: TopOf) {
    const texts = page.querySelectorAll(".document-endnotes:not([data-begins-page]) p");
    const calls = page.querySelectorAll('[data-note="footnote"]');
    this.#notes = Array.from(texts, (text, i) => ({
      top: calls[i] ? topOf(calls[i]) : Infinity,
      height: linesOf(text) * noteLine,
    }));
  }

  /** For what stands between two places of the text. */
  between(start: number, end: number): number {
    const heights = this.#notes.flatMap(({ top, height }) =>
      top >= start && top < end ? height : [],
    );
    return heights.reduce((sum, height) => sum + height, heights.length > 0 ? aboveNotes : 0);
  }

  /**
   * The end of a page whose notes have room below its text. `endAbove` gives the one of a page
   * that has to end at a place.
   */
  fit(start: number, limit: number, endAbove: (limit: number) => number): number {
    const most = (limit - start) * mostForNotes;
    for (let room = 0; ;) {
      const end = endAbove(limit - room);
      const needed = Math.min(most, this.between(start, end));
      if (needed <= room) return end;
      room = needed;
    }
  }
}

function linesOf(text: Element): number {
  const range = document.createRange();
  range.selectNodeContents(text);
  return new Set(Array.from(range.getClientRects(), ({ top }) => Math.round(top))).size;
}
