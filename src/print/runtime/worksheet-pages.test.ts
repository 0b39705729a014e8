// Worksheets as another program reads them from the PDF.

import { expect, test } from "vitest";
import type {
  CellFormat,
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../workbook/model/workbook-model";
import { formatCellValue } from "../../workbook/formats/format-cell-value";
import { createPrintDocument } from "../page/create-print-document";
import { readPages } from "../testing/printed-pages";
import { sharedPrinter } from "../testing/shared-printer";

const { printPdf } = sharedPrinter();

async function print(sheet: Partial<WorksheetModel>) {
  const model: WorkbookModel = {
    kind: "workbook",
    sheets: [{ name: "Sheet", cells: {}, ...sheet }],
  };
  const { pdf, pagination } = await printPdf(createPrintDocument(model));
  return { pages: await readPages(pdf), pagination };
}

const formats: CellFormat[] = [
  {},
  { numberFormat: "currency", bold: true },
  { numberFormat: "date", align: "left" },
  { numberFormat: "scientific", size: 14, align: "center" },
  { numberFormat: "custom", formatCode: "#,##0.000", font: "Courier New", wrap: true },
];

/** Long and short numbers, each in columns from 4 to 22 characters. */
const cells: Record<string, WorksheetCell> = {};
const columnWidths: Record<string, number> = {};
for (const [i, column] of [..."ABCDEFGHIJ"].entries()) {
  columnWidths[column] = 4 + 2 * i;
  for (let row = 1; row <= 60; row += 1)
    cells[`${column}${row}`] = {
      value: Math.round(1.9 ** (row % 30) * (i + 1) * 1_000) / 1_000,
      type: "number",
      format: formats[row % formats.length]!,
    };
}
/** Only the General format gives up decimals. */
const allTexts = new Set(
  Object.values(cells).flatMap(({ value, format }) => [
    formatCellValue(value, format).trim(),
    ...(format === formats[0] ? [2, 1, 0].map((left) => `${+Number(value).toFixed(left)}`) : []),
  ]),
);

test.each([
  ["fitted to one page across", { scaling: { mode: "fit" as const } }],
  [
    "at 49 percent, with headings",
    { headings: true, scaling: { mode: "percent" as const, percent: 49 } },
  ],
  ["at 130 percent", { scaling: { mode: "percent" as const, percent: 130 } }],
])(
  "%s, each page is as planned and each number has all of its digits or none",
  async (_, printSetup) => {
    const rowHeights = { "7": 30, "8": 12 };
    const { pages, pagination } = await print({ cells, columnWidths, rowHeights, printSetup });
    expect(pages).toHaveLength(pagination!.pages);

    const texts = pages.flatMap(({ items }) => items.flatMap(({ text }) => text.split(/\s+/)));
    const numbers = texts.filter((text) => /\d[.,]\d|\d{4}/.test(text));
    expect(numbers.length).toBeGreaterThan(200);
    expect(numbers.filter((text) => !allTexts.has(text))).toEqual([]);
    expect(texts).toContain("####");
  },
);

test("charts have pages of their own, and titles stand on every page of the table", async () => {
  const { pages, pagination } = await print({
    cells,
    charts: ["One", "Two"].map((name) => ({ type: "bar", name, ref: "A1:B5" })),
    printSetup: { repeatRows: "1", headings: true, footer: "Foot", landscape: true, paper: "A5" },
  });
  const { tablePages } = pagination!.worksheet!;
  expect(tablePages).toBeGreaterThan(1);
  expect(pages).toHaveLength(tablePages + 2);
  expect(pages.slice(-2).map(({ text }) => /One|Two/.exec(text)?.[0])).toEqual(["One", "Two"]);
  for (const [i, { text, width, height }] of pages.entries()) {
    expect(text).toContain(`Foot ${i + 1} / ${pages.length}`);
    expect(width).toBeGreaterThan(height);
    if (i < tablePages) expect(text).toMatch(/A\s+B\s+C\s+D/);
  }
});

test("a cell higher than a page goes on over the next, at its full size and with all its lines", async () => {
  const lines = Array.from({ length: 150 }, (_, i) => `line ${i + 1} of the text`);
  const { pages, pagination } = await print({
    cells: {
      A1: { value: "above" },
      A2: { value: lines.join("\n"), format: { wrap: true } },
      B2: { value: "beside" },
      A3: { value: "below" },
    },
    columnWidths: { A: 40 },
  });
  expect(pagination!.worksheet).toMatchObject({ scale: 1, tablePages: pages.length });
  expect(pages[0]!.text).toContain("line 1 of");
  const text = pages.map((page) => page.text).join("\n");
  const numbers = [...text.matchAll(/line (\d+) of the text/g)].map(([, number]) => Number(number));
  expect(numbers).toEqual(lines.map((_, i) => i + 1));
  expect(pages.at(-1)!.text).toContain("below");
});

test("a heading above the title rows stays above them", async () => {
  const texts = ["Budget", "Month", "May"];
  const { pages } = await print({
    cells: Object.fromEntries(texts.map((value, row) => [`A${row + 1}`, { value }])),
    printSetup: { repeatRows: "2", headings: true },
  });
  expect(pages[0]!.text.match(/[A-Z][a-z]+/g)).toEqual(["Sheet", ...texts]);
});

test("a long name takes no rows off a page with few columns", async () => {
  const rows = Array.from({ length: 60 }, (_, i) => `row ${i + 1}`);
  const { pages } = await print({
    name: "Members and fees 2026",
    cells: Object.fromEntries(
      rows.flatMap((value, i) => [
        [`A${i + 1}`, { value: "Ada" }],
        [`B${i + 1}`, { value }],
      ]),
    ),
    printSetup: { columnBreaks: ["B"], scaling: { mode: "percent" }, bottom: 1 },
  });
  const inSight = pages.flatMap(({ items, height }) => items.filter(({ y }) => y < height - 72));
  expect(inSight.map(({ text }) => text).filter((text) => text.startsWith("row"))).toEqual(rows);
});

test("above few centred columns, a short name begins where they do, and a long one is whole", async () => {
  const firstPage = async (name: string) => {
    const { pages } = await print({
      name,
      cells: { A1: { value: "Ada" }, H1: { value: "12" } },
      printSetup: {
        paper: "A5",
        horizontalCentered: true,
        columnBreaks: ["B"],
        scaling: { mode: "percent" },
      },
    });
    return pages[0]!;
  };
  const long = "MEMBERS AND FEES OF 2026 AND 27";
  expect((await firstPage(long)).text).toContain(long);
  const { items } = await firstPage("Fees");
  const [name, cell] = ["Fees", "Ada"].map((text) => items.find((item) => item.text === text)!.x);
  expect(name).toBeGreaterThan(cell! - 10);
});
