import { expect, test } from "vitest";
import { lineAt, linesOf, startOf, totalSize } from "./lines";
import { cellPieces, columnsInView, columnWindow, rowPieces, wholeCells } from "./sheet-window";
import { placeAt, scrolledPlace, tallestPage } from "./tall-sheet";

const view = { top: 0, left: 0, width: 500, height: 300 };

test("rows in view lie where the worksheet has them", () => {
  const hidden = Array.from({ length: 50_000 }, (_, row) => [row + 20, 0] as const);
  const rows = linesOf(60_000, 30, new Map([[3, 100], ...hidden]));
  const options = { isTopFrozen: true, keptRow: 59_000 };
  // Row 50,020 follows row 19 at once.
  const pieces = rowPieces(rows, { ...view, top: startOf(rows, 50_020) }, options);
  expect(pieces.map(({ row }) => row)).toEqual([
    0,
    ...[17, 18, 19],
    ...Array.from({ length: 15 }, (_, at) => 50_020 + at),
    59_000,
  ]);
  let end = 0;
  for (const { row, gap, height } of pieces) {
    expect(end + gap).toBe(startOf(rows, row));
    end += gap + height;
  }
});

test.each([13, 16, 12.8, 14.4])(
  "each of the rows %s pt high is found where it begins",
  (points) => {
    const rows = linesOf(1_000, (points * 4) / 3, new Map([[4, 27.7]]));
    const starts = Array.from({ length: 1_000 }, (_, row) => startOf(rows, row));
    expect(starts.map((start) => lineAt(rows, start))).toEqual([...starts.keys()]);
  },
);

test("merged and edited cells stay whole out of view, and cost one piece", () => {
  const columns = linesOf(100, 100, new Map());
  const inView = columnsInView(columns, { ...view, left: 2050 });
  expect(inView).toEqual({ start: 19, end: 28 });

  const merges = [
    { start: 0, end: 3 }, // out of view
    { start: 10, end: 21 }, // over the left edge
    { start: 27, end: 90 }, // over the right edge
  ];
  const whole = wholeCells(inView, merges, 5);
  const window = columnWindow(columns, inView, whole);
  expect(window.pieces.reduce((sum, { width }) => sum + width, 0)).toBe(totalSize(columns));

  const row = (cells: typeof whole) =>
    cellPieces(window, cells)
      .map(({ column, span, isCell }) => `${isCell ? "" : "gap "}${column}${"+".repeat(span - 1)}`)
      .join(" ");
  // The left gap has the edges 5, 6 and 10, the right one 90.
  expect(row(whole)).toBe("gap 0 5 gap 6 10++ 21 22 23 24 25 26 27+ gap 90");
  expect(row([])).toBe("gap 0+++ 19 20 21 22 23 24 25 26 27 gap 28+");
});

test("a worksheet taller than a page can be scrolled everywhere", () => {
  const heights = { sheet: 572_000_000, view: 600 };
  const last = heights.sheet - heights.view;
  const start = { top: 0, shift: 0 };

  // A drag of the scroll bar to the end.
  const bottom = scrolledPlace(start, tallestPage - heights.view, heights);
  expect(bottom.top).toBe(last);

  // The wheel moves evenly, even over many turns, and arrives at both ends.
  for (const [from, step] of [
    [300_000_000, 120],
    [3_000_000, -120],
    [last - 3_000_000, 120],
  ] as const) {
    let place = placeAt(from, heights);
    for (let turn = 1; turn <= 30_000; turn++) {
      const { top } = place;
      place = scrolledPlace(place, Math.max(0, top - place.shift + step), heights);
      const expected = Math.min(Math.max(0, top + step), last);
      if (Math.abs(place.top - expected) > 0.01) expect(place.top).toBe(expected);
    }
  }
});
