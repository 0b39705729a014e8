import { expect, test } from "vitest";
import type { WorkbookModel, WorksheetModel } from "../../workbook/model/workbook-model";
import { createPrintDocument, type PrintPageOptions } from "./create-print-document";
import type { WorksheetPrintConfiguration } from "./worksheet-configuration";

type Sheet = Partial<WorksheetModel>;

const numbers = (rows: number, columns = "ABCDE"): WorksheetModel["cells"] =>
  Object.fromEntries(
    Array.from({ length: rows }, (_, i) =>
      [...columns].map((column) => [`${column}${i + 1}`, { value: i, type: "number" as const }]),
    ).flat(),
  );

function printed(sheet: Sheet, options?: PrintPageOptions): string {
  const model: WorkbookModel = {
    kind: "workbook",
    sheets: [{ name: "Sheet", cells: {}, ...sheet }],
  };
  return createPrintDocument(model, options).html;
}

function configuration(html: string): WorksheetPrintConfiguration {
  const [, json = ""] = /data-tamwick-sheet-print="([^"]*)"/.exec(html)!;
  return JSON.parse(json.replaceAll("&quot;", '"')) as WorksheetPrintConfiguration;
}

/** The rows of the table's head and of its body, counted from 1 as people see them. */
function rows(html: string): { head: number[]; body: number[] } {
  const [head = "", body = ""] = html.split("<tbody>");
  const numbersIn = (part: string) =>
    [...part.matchAll(/<tr data-print-row="(-?\d+)"/g)].map(([, row]) => Number(row) + 1);
  return { head: numbersIn(head), body: numbersIn(body) };
}

test.each<[string, Sheet, PrintPageOptions, number[], number[]]>([
  ["an empty sheet", {}, {}, [], [1]],
  ["a frozen top row", { cells: numbers(3), freezeTopRow: true }, {}, [1], [2, 3]],
  [
    "a frozen row above the range",
    { cells: numbers(3), freezeTopRow: true },
    { range: "A2:B3" },
    [],
    [2, 3],
  ],
  [
    "title rows beside the range",
    { cells: numbers(9), printSetup: { repeatRows: "1:2" } },
    { range: "B4:D5" },
    [1, 2],
    [4, 5],
  ],
  [
    "a filter, which title rows ignore and formulas pass",
    {
      cells: { ...numbers(5), A4: { formula: "=10*A5", value: 0 } },
      autoFilter: {
        ref: "A1:A5",
        columns: [{ column: 0, operator: "greaterThan", values: ["9"] }],
      },
      printSetup: { repeatRows: "2" },
    },
    {},
    [2],
    [1, 4],
  ],
])("the rows of %s", (_, sheet, options, head, body) => {
  expect(rows(printed(sheet, options))).toEqual({ head, body });
});

test("the page tells how it is to be divided", () => {
  const html = printed({
    cells: numbers(9),
    columnWidths: { B: 20 },
    merges: ["B2:C2", "B3:C3", "G5:Z5"],
    printSetup: {
      area: "B1:D9",
      headings: true,
      repeatColumns: "A",
      rowBreaks: [5, 9],
      columnBreaks: ["C"],
    },
  });
  expect(configuration(html)).toEqual({
    columns: [
      { index: -1, width: 38 },
      { index: 0, width: 124 },
      { index: 1, width: 172 },
      { index: 2, width: 124 },
      { index: 3, width: 124 },
    ],
    repeatColumns: [-1, 0],
    headings: true,
    pageOrder: "downThenOver",
    horizontalCentered: false,
    verticalCentered: false,
    merges: [{ first: 1, last: 2 }],
    rowBreaks: [4, 8],
    columnBreaks: [2],
    scaling: { mode: "fit", percent: 100, wide: 1, tall: 0 },
    pageWidth: (8.5 - 0.45 - 0.45) * 96,
    pageHeight: (11 - 0.55 - 0.55) * 96,
  });
  expect(html).toContain(`<td data-print-column="1" colspan="2" data-print-number`);
});

test.each<[string, Sheet, string]>([
  [
    "numbers stand right, with their format",
    { cells: { A1: { value: 0.5, type: "number", format: { numberFormat: "percent" } } } },
    `data-print-number style="text-align:right;font-family:&quot;Arial&quot;,&quot;Tamwick Liberation Sans&quot;,sans-serif;font-size:11pt;white-space:nowrap;overflow:hidden">50.00%</td>`,
  ],
  [
    "the numbers of a filled series stand right, too",
    { cells: { A1: { value: 1002 } } },
    `data-print-number style="text-align:right;`,
  ],
  [
    "texts stand left",
    { cells: { A1: { value: "<1>", type: "text", format: { wrap: true } } } },
    `text-align:left;font-family:&quot;Arial&quot;,&quot;Tamwick Liberation Sans&quot;,sans-serif;font-size:11pt;white-space:pre-wrap;overflow:hidden">&lt;1&gt;</td>`,
  ],
  [
    "a row of a height cuts its text",
    { cells: numbers(1, "A"), rowHeights: { "1": 15 } },
    `height:15pt"><div style="height:calc(15pt - 1px);overflow:hidden;box-sizing:border-box;padding:0.25pt 3pt;white-space:nowrap">0</div></td>`,
  ],
  [
    "an icon without its value",
    {
      cells: numbers(1, "A"),
      conditionalFormats: [
        { ref: "A1", kind: "iconSet", iconSet: "3Arrows", reverse: false, showValue: false },
      ],
    },
    "</svg></span></td>",
  ],
  [
    "no gridlines",
    { cells: numbers(1, "A"), printSetup: { gridlines: false } },
    ";border:0;white-space",
  ],
])("%s", (_, sheet, html) => {
  expect(printed(sheet)).toContain(html);
});

const chart = { type: "bar" as const, name: "Chart", ref: "A1:B3" };

test("charts follow a whole worksheet, not a range of it", () => {
  const sheet = { cells: numbers(3), charts: [chart] };
  expect(printed(sheet)).toContain("</table></div><figure");
  expect(printed(sheet, { range: "A1:B2" })).not.toContain("<figure");
  expect(printed({ ...sheet, printSetup: { area: "A1:B2" } })).not.toContain("<figure");
});

const wide = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";

test.each<[string, Sheet, PrintPageOptions]>([
  ["Choose a worksheet to print.", {}, { sheetIndex: 1 }],
  ["Choose a worksheet to print.", {}, { sheetIndex: -1 }],
  [
    "This imported workbook uses unsupported print settings: draft, odd pages. Its original layout is preserved.",
    { printLayoutUnsupported: ["draft", "odd pages"] },
    {},
  ],
  [
    "Choose a print selection of up to 40 columns.",
    { cells: numbers(1, wide) },
    { range: "A1:AO1" },
  ],
  [
    "Expand the print selection to include complete merged cells.",
    { merges: ["A5:C5"] },
    { range: "B1:D10" },
  ],
  // One value at the end of the grid makes 42 million cells.
  [
    "Print output is too large. Choose a smaller selection.",
    { cells: { AN1048576: { value: 1 } } },
    {},
  ],
])("refuses with “%s”", (sentence, sheet, options) => {
  expect(() => printed(sheet, options)).toThrow(sentence);
});

const blank = (fill?: string) => ({ value: "", format: { bold: true, ...(fill && { fill }) } });

test.each<[string, Sheet, number, number]>([
  ["the whole of a heading over merged cells", { merges: ["A1:F1", "F2:H2"] }, 8, 2],
  ["boxes to fill in", { cells: { ...numbers(2), G9: blank() } }, 7, 9],
  [
    "no empty cells without gridlines",
    { cells: { ...numbers(2), AZ999: blank("#FFFFFF") }, printSetup: { gridlines: false } },
    5,
    2,
  ],
  [
    "but coloured ones",
    { cells: { ...numbers(2), G9: blank("#ff0000") }, printSetup: { gridlines: false } },
    7,
    9,
  ],
])("a whole worksheet has %s", (_, sheet, columns, lastRow) => {
  const html = printed({ cells: numbers(2), ...sheet });
  expect(configuration(html).columns).toHaveLength(columns);
  expect(rows(html).body.at(-1)).toBe(lastRow);
});

test("title columns don't count as selected ones", () => {
  const html = printed({ printSetup: { repeatColumns: "A:J" } }, { range: "K1:AX1" });
  expect(configuration(html).columns).toHaveLength(50);
});
