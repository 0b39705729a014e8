import { expect, test } from "vitest";
import { breakHeights, numberTop, pageCount } from "./sheet";

const letter = { height: 1056, top: 96, bottom: 96 };

test("each page break reaches to the text of the next page", () => {
  const breaks = [
    { top: 300, height: 20 },
    { top: 320, height: 20 }, // right behind the first one
    { top: 400, height: 900 }, // already reaches somewhere
  ];
  // The first ends at 1152, the second at 2208, and 60 further down begins the third.
  expect(breakHeights(breaks, letter)).toEqual([852, 1056, 996]);
});

test.each([
  [0, 1],
  [960, 1],
  [961, 2],
  [960 + 1056, 2],
])("text that ends at %i needs %i pages", (end, pages) => {
  expect(pageCount(end, letter)).toBe(pages);
});

test("page numbers stand in the middle of the lower margin, or as low as they can", () => {
  expect(numberTop(2, letter)).toBe(2112 - 48);
  expect(numberTop(1, { ...letter, bottom: 24 })).toBe(1056 - 18);
});
