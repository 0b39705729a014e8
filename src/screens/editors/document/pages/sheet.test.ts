import { expect, test } from "vitest";
import { layOutPages, type PageStop } from "./sheet";

const letter = { height: 1056, textHeight: 864, top: 96, bottom: 96 };

/** Pages of text with lines of 20 pixels. */
const pages = (sheet: typeof letter, ...stops: PageStop[]) =>
  layOutPages(stops, sheet, (start) => {
    const limit = start + sheet.textHeight;
    return limit < stops.at(-1)!.top ? start + Math.floor(sheet.textHeight / 20) * 20 : Infinity;
  });
const end = (top: number): PageStop => ({ top, height: 0, isBreak: true });

test.each([
  [0, 1],
  [960, 1],
  [961, 2],
  [96 + 2 * 860, 2], // a page holds whole lines
  [96 + 2 * 860 + 5, 3],
])("text that ends at %i needs %i pages", (top, count) => {
  expect(pages(letter, end(top)).numbers).toHaveLength(count);
});

test("each page break reaches to the text of the next page", () => {
  const breaks = [
    { top: 300, height: 20, isBreak: true },
    { top: 320, height: 20, isBreak: true }, // right behind the first one
    { top: 400, height: 900, isBreak: true }, // already reaches somewhere
  ];
  const { heights, numbers, end: last } = pages(letter, ...breaks, end(1400));
  // The first ends at 1152, the second at 2208, and 60 further down begins the third.
  expect(heights.slice(0, 3)).toEqual([852, 1056, 996]);
  expect(numbers).toEqual([1, 2, 3, 4].map((page) => 1056 * page - 48));
  expect(last).toBe(4 * 1056);
});

test("a number stands in the lower margin, or at the end of text that runs on", () => {
  expect(pages({ ...letter, bottom: 24 }, end(500)).numbers).toEqual([1056 - 18]);
  const chapter = { top: 400, height: 0, isBreak: false };
  expect(pages(letter, chapter, end(500)).numbers).toEqual([400 - 18, 400 + 864 + 48]);
});
