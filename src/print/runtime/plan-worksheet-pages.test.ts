import { expect, test } from "vitest";
import { planWorksheetPages, type PageMeasurements } from "./plan-worksheet-pages";

/** Ten columns and ten rows of 100 pixels, on pages for five by four of them. */
function plan(changes: Partial<PageMeasurements> = {}) {
  return planWorksheetPages({
    columns: Array.from({ length: 10 }, (_, index) => ({ index, width: 100 })),
    rows: Array.from({ length: 10 }, (_, index) => ({ index, height: 100 })),
    pageWidth: 502,
    pageHeight: 402,
    scaling: percent(100),
    ...changes,
  });
}

const percent = (value: number) => ({ mode: "percent" as const, percent: value, wide: 1, tall: 0 });
const fit = (wide: number, tall: number) => ({ mode: "fit" as const, percent: 100, wide, tall });
const headings = {
  headings: true,
  columns: [
    { index: -1, width: 50 },
    { index: 0, width: 100 },
  ],
  repeatColumns: [-1],
  titleRows: [{ index: -1, height: 20 }],
};

/** Each page as its first and last column and row. */
const corners = ({ pages }: ReturnType<typeof plan>) =>
  pages.map(({ columns, rows }) => [columns[0], columns.at(-1), rows[0], rows.at(-1)].join(" "));

test.each<[string, Partial<PageMeasurements>, string[]]>([
  ["down, then over", {}, ["0 4 0 3", "0 4 4 7", "0 4 8 9", "5 9 0 3", "5 9 4 7", "5 9 8 9"]],
  [
    "over, then down",
    { pageOrder: "overThenDown" },
    ["0 4 0 3", "5 9 0 3", "0 4 4 7", "5 9 4 7", "0 4 8 9", "5 9 8 9"],
  ],
  [
    "manual breaks",
    { rowBreaks: [7, 1], columnBreaks: [9], scaling: percent(50) },
    ["0 8 0 0", "0 8 1 6", "0 8 7 9", "9 9 0 0", "9 9 1 6", "9 9 7 9"],
  ],
  [
    "no manual breaks when fitted",
    { rowBreaks: [1], columnBreaks: [9], scaling: fit(1, 1) },
    ["0 9 0 9"],
  ],
  [
    "merged columns together",
    { merges: [{ first: 3, last: 6 }], scaling: percent(100), rows: [] },
    ["0 2  ", "3 7  ", "8 9  "],
  ],
  [
    "repeated columns and rows",
    {
      repeatColumns: [0, 1],
      titleRows: [{ index: 0, height: 200 }],
      rows: [
        { index: 5, height: 200 },
        { index: 6, height: 200 },
      ],
    },
    ["0 4 5 5", "0 4 6 6", "0 7 5 5", "0 7 6 6", "0 9 5 5", "0 9 6 6"],
  ],
  [
    "a title's room, also beside it",
    {
      titleHeight: 100,
      rows: [
        { index: 0, height: 350 },
        { index: 1, height: 10 },
      ],
      scaling: percent(80),
    },
    ["0 5 0 1", "6 9 0 1"],
  ],
])("%s", (_, changes, pages) => {
  expect(corners(plan(changes))).toEqual(pages);
});

test("fitted sheets are as large as possible and never enlarged", () => {
  expect(plan({ scaling: fit(1, 0) }).scale).toBeCloseTo(0.5, 5);
  expect(plan({ scaling: fit(0, 0) })).toMatchObject({ scale: 1, across: 2, down: 3 });
  expect(plan({ scaling: fit(1, 1), pageWidth: 9_000, pageHeight: 9_000 }).scale).toBe(1);
  // One page has room for the merged cell and the repeated column that it begins in.
  const merged = { merges: [{ first: 0, last: 2 }], repeatColumns: [0] };
  expect(plan({ ...merged, scaling: fit(0, 0) })).toMatchObject({ across: 1 });
});

test("the title stands on the first page, and its room stays free beside it", () => {
  const { pages } = plan({ titleHeight: 50, horizontalCentered: true, verticalCentered: true });
  expect(pages.map(({ showTitle, reserveTitle }) => [showTitle, reserveTitle])).toEqual([
    [true, false],
    [false, false],
    [false, false],
    [false, true],
    [false, false],
    [false, false],
  ]);
  expect(pages[0]).toMatchObject({ offsetX: 1, offsetY: (402 - 350) / 2 });
});

test("a row that is higher than a page begins where it stands and goes on between its lines", () => {
  const rows = [
    { index: 0, height: 150 },
    { index: 1, height: 900, gaps: [100, 240, 380, 660] },
    { index: 2, height: 50 },
  ];
  const part = (top: number, height: number) => ({ row: 1, top, height });
  const expected = [
    [[0, 1], [part(0, 240)]],
    [[1], [part(240, 140)]],
    [[1], [part(380, 280)]],
    [[1, 2], [part(660, 240)]],
  ];
  for (const scaling of [percent(100), fit(1, 0)]) {
    const { pages, scale } = plan({ rows, columns: [{ index: 0, width: 100 }], scaling });
    expect([scale, pages.map(({ rows, parts }) => [rows, parts])]).toEqual([1, expected]);
  }
  expect(plan({ rows, scaling: fit(0, 1) }).pages[0]!.parts).toEqual([]); // asked to fit
});

const tooLarge =
  "This scale cannot fit the print titles and individual rows/columns within the 200-page limit. Reduce the scale or print area.";

test.each<[string, Partial<PageMeasurements>]>([
  ["Invalid worksheet page-order or centering settings.", { pageOrder: "up" as "overThenDown" }],
  ["Invalid worksheet page measurements.", { rows: [{ index: 1, height: 0 }] }],
  [
    "Invalid worksheet page measurements.",
    {
      columns: [
        { index: 1, width: 9 },
        { index: 1, width: 9 },
      ],
    },
  ],
  ["Invalid worksheet title or merged-cell measurements.", { merges: [{ first: 3, last: 2 }] }],
  ["Worksheet print headings must repeat on every page.", { ...headings, titleRows: [] }],
  ["Repeat leading columns at the left of the print area.", { repeatColumns: [2] }],
  [
    "A column page break cuts through a merged cell. Move the break or change the scale.",
    { merges: [{ first: 3, last: 6 }], columnBreaks: [5] },
  ],
  [
    "A repeated column or page boundary cuts through a merged cell. Change the titles or scale.",
    { merges: [{ first: 0, last: 2 }], repeatColumns: [0] },
  ],
  [tooLarge, { titleRows: [{ index: 0, height: 400 }], rows: [{ index: 1, height: 9 }] }],
  [tooLarge, { rows: Array.from({ length: 401 }, (_, index) => ({ index, height: 100 })) }],
  [
    "The worksheet cannot fit the chosen pages at the minimum 10% scale. Choose more pages or a smaller print area.",
    { scaling: fit(1, 1), columns: [{ index: 0, width: 5_001 }] },
  ],
])("refuses with “%s”", (sentence, changes) => {
  expect(() => plan(changes)).toThrow(sentence);
});

test("headings come before repeated titles and count for no limit", () => {
  expect(plan(headings).pages[0]).toMatchObject({ columns: [-1, 0], titleRows: [-1] });
});
