// Where pages begin and end on the paper of the editor, which is one long sheet. Text runs on
// from one page to the next there; only a page break leaves the margins between them.

/** All lengths are in pixels, without zoom. */
export type Sheet = {
  height: number; // of one page
  textHeight: number; // as paper has it
  top: number; // margins
  bottom: number;
};

/** What ends its page wherever it stands. */
export type PageStop = {
  top: number;
  height: number; // as it is now; it moves all that follows
  isBreak: boolean; // or a new page begins there without one
};

type Pages = {
  heights: number[]; // of the stops, so that what follows a break begins on the next page
  numbers: number[]; // where the number of each page stands
  end: number; // of the whole sheet
};

const numberHeight = 18;

/** How far above the end of the paper a number stands in its lower margin. */
export function numberAboveEnd({ bottom }: Sheet): number {
  return Math.max(numberHeight, bottom / 2);
}

/**
 * `nextTop` finds what begins the next page when the text of one begins there, among all that
 * stands before the stop. The last stop is the end of the text.
 */
export function layOutPages(
  stops: readonly PageStop[],
  sheet: Sheet,
  nextTop: (start: number, stop: number) => number,
): Pages {
  const { height, textHeight, top } = sheet;
  const pages: Pages = { heights: [], numbers: [], end: 0 };
  let start = top; // of the page, before the stops grow
  let moved = 0; // by their growth
  for (const stop of stops) {
    for (;;) {
      const next = nextTop(start, stop.top);
      if (next >= stop.top) break;
      start = next > start ? next : start + textHeight; // what is higher than a page is cut
      pages.numbers.push(start - numberHeight + moved);
    }
    const end = start - top + height;
    const number = stop.isBreak ? end - numberAboveEnd(sheet) : stop.top - numberHeight;
    pages.numbers.push(number + moved);
    pages.end = end + moved;
    const grown = stop.isBreak ? end + top - stop.top : stop.height;
    pages.heights.push(grown);
    start = stop.top + stop.height;
    moved += grown - stop.height;
  }
  return pages;
}
