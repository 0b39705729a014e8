// Scrolling through worksheets that are taller than a browser can lay out. The page is then
// shorter than the worksheet. Wheel and keys still move by as many pixels as elsewhere, while
// a drag of the scroll bar covers the whole worksheet: the drawn rows shift against the page.

/** The browser stops at 33,554,432 px, and its drawing is exact up to a quarter of that. */
export const tallestPage = 8_000_000;

/** Near both ends, page and worksheet run side by side, so that either end can be reached. */
const evenEnds = 1_000_000;
const leastRoom = 100_000; // that is left to scroll on the page before rows are shifted

type Heights = { sheet: number; view: number };

export type TallPlace = {
  readonly top: number; // in the worksheet
  readonly shift: number; // how much less that is on the page
};

export const pageHeight = (sheet: number) => Math.min(sheet, tallestPage);

/** The place at a height of the worksheet. */
export function placeAt(top: number, heights: Heights): TallPlace {
  return { top, shift: top - pageTop(top, heights) };
}

/** Where the worksheet is after the page has been scrolled to `scrollTop`. */
export function scrolledPlace(before: TallPlace, scrollTop: number, heights: Heights): TallPlace {
  if (heights.sheet <= tallestPage) return { top: scrollTop, shift: 0 };
  const way = scrollTop - (before.top - before.shift);
  if (Math.abs(way) > 4 * heights.view) return placeAt(sheetTop(scrollTop, heights), heights);

  const top = Math.min(Math.max(0, before.top + way), heights.sheet - heights.view);
  const room = Math.min(scrollTop, tallestPage - heights.view - scrollTop);
  const drift = Math.abs(scrollTop - pageTop(top, heights));
  const isFar = drift > 0 && (room < leastRoom || drift > room / 2);
  return isFar ? placeAt(top, heights) : { top, shift: top - scrollTop };
}

function pageTop(top: number, { sheet, view }: Heights): number {
  if (sheet <= tallestPage || top <= evenEnds) return top;
  const below = sheet - view - top;
  if (below <= evenEnds) return tallestPage - view - below;
  return evenEnds + (top - evenEnds) * middleScale({ sheet, view });
}

function sheetTop(scrollTop: number, { sheet, view }: Heights): number {
  if (scrollTop <= evenEnds) return scrollTop;
  const below = tallestPage - view - scrollTop;
  if (below <= evenEnds) return sheet - view - below;
  return evenEnds + (scrollTop - evenEnds) / middleScale({ sheet, view });
}

function middleScale({ sheet, view }: Heights): number {
  return (tallestPage - view - 2 * evenEnds) / (sheet - view - 2 * evenEnds);
}
