import { expect, test } from "vitest";
import { addWorksheetChart } from "../edits/worksheets/analysis-objects";
import type { WorkbookModel, WorksheetCell } from "../model/workbook-model";
import { validateWorkbook } from "../validate-workbook";
import { chartData } from "./chart-data";
import { pivotSummary } from "./pivot-summary";
import { RangeReader, rangeRows } from "./range-rows";
import { validateAnalysis } from "./validate-analysis";

/** A worksheet from rows of plain values; a text that begins with "=" is a formula. */
function workbook(rows: (string | number | boolean)[][], more: object = {}): WorkbookModel {
  const cells: Record<string, WorksheetCell> = {};
  rows.forEach((row, at) =>
    row.forEach((value, column) => {
      const isFormula = typeof value === "string" && value.startsWith("=");
      cells[`${"ABCDEFGHIJ"[column]}${at + 1}`] = isFormula ? { formula: value } : { value };
    }),
  );
  return { kind: "workbook", sheets: [{ name: "Data", cells, ...more }] };
}

const sales = [
  ["Region", "Amount", "Tax"],
  ["North", 10, 1],
  ["", 3, "=1/0"],
  ["South", 5, "=1+"],
  ["North", 7, 2],
];

test("reads values, results and errors", () => {
  const model = workbook(sales);
  model.sheets[0]!.cells.A1 = { value: "#NULL!", type: "error" };
  expect(rangeRows(model, 0, "A1:C3")).toEqual([
    ["#NULL!", "Amount", "Tax"],
    ["North", 10, 1],
    ["", 3, "#DIV/0!"],
  ]);
  expect(() => rangeRows(model, 0, "A1:AY1")).toThrow("Choose a range of up to 50 columns");
  expect(() => rangeRows(model, 0, "A1:B10001")).toThrow("Choose a range of up to 50 columns");
  expect(() => rangeRows(model, 1, "A1")).toThrow("Choose a worksheet.");
});

test("each range may cost as much as if it were the only one", () => {
  const model = workbook([]);
  const { cells } = model.sheets[0]!;
  for (let row = 1; row <= 40; row++)
    cells[`A${row}`] = {
      formula: `=SUM(C${row}:Q${row + 1_999})+${row}`,
    };
  const reader = new RangeReader(model);
  for (let row = 1; row <= 40; row++) expect(reader.read(0, `A${row}`)).toEqual([[row]]);
  expect(() => reader.read(0, "A1:A40")).toThrow("Calculation paused");
  expect(reader.read(0, "A1:A2")).toEqual([[1], [2]]);
});

test("charts draw gaps for what they can't draw", () => {
  expect(chartData(workbook(sales), 0, { type: "bar", ref: "A1:C4" })).toEqual({
    labels: ["North", "", "South"],
    series: [
      { name: "Amount", values: [10, 3, 5] },
      { name: "Tax", values: [1, null, null] },
    ],
  });
  const results = workbook([
    ["x", "y"],
    ["a", "=0-1"],
    ["b", '="overdue"'],
    ["c", "=1=1"],
    ["d", 2],
  ]);
  const drawn = (type: "bar" | "pie") => chartData(results, 0, { type, ref: "A1:B5" }).series[0]!;
  expect(drawn("bar").values).toEqual([-1, null, null, 2]);
  expect(drawn("pie").values).toEqual([null, null, null, 2]);
});

test("charts name dates and rates as their cells show them", () => {
  const model = workbook([
    ["Day", "Amount"],
    [45366, 10],
    [2024, 3],
    [0.19, 4],
    [true, 5],
  ]);
  const { cells } = model.sheets[0]!;
  cells.A2!.format = { numberFormat: "custom", formatCode: "d mmm yyyy" };
  cells.A4!.format = { numberFormat: "custom", formatCode: "0%" };
  cells.B1 = { value: 45292, format: { numberFormat: "date" } };
  const { labels, series } = chartData(model, 0, { type: "bar", ref: "A1:B5" });
  expect([...labels, series[0]!.name]).toEqual(["15 Mar 2024", "2024", "19%", "true", "1/1/24"]);
});

const table = (name: unknown, ref = "A1:B3") => ({ tables: [{ name, ref }] });
const chart = (type: string, ref: string, name = "Title") => ({ charts: [{ type, name, ref }] });
const tableNames = "Use unique table names, beginning with a letter.";
const headings = "Each table column needs a unique text heading.";

test.each<[string, object, string | undefined]>([
  ["a plain table", table("Sales2024"), undefined],
  ["a name like a cell", table("Tax2024"), tableNames],
  ["65 characters", table("t".repeat(65)), tableNames],
  [
    "two names that differ in case",
    { tables: [...table("T").tables, ...table("t").tables] },
    tableNames,
  ],
  ["one row", table("T", "A1:C1"), "A table needs a heading row and a data row."],
  [
    "overlapping tables",
    { tables: [...table("T").tables, ...table("U", "B3:C5").tables] },
    "Tables cannot overlap.",
  ],
  ["an empty heading", table("T", "A3:B5"), headings],
  ["a number as a heading", table("T", "B2:C5"), headings],
  ["a chart with gaps", chart("bar", "A1:C5"), undefined],
  ["an unknown chart", chart("area", "A1:C5"), "Choose a column, line or pie chart and title."],
  ["a blank title", chart("bar", "A1:C5", " "), "Choose a column, line or pie chart and title."],
  ["201 data rows", chart("bar", "A1:B202"), "Chart 1–200 data rows with a label column"],
  ["200 data rows", chart("bar", "A1:B201"), undefined],
  [
    "a pie of two series",
    chart("pie", "A1:C5"),
    "A pie chart uses one label and one value column.",
  ],
])("%s", (_, objects, sentence) => {
  const validate = () => validateAnalysis(workbook(sales, objects));
  if (sentence) expect(validate).toThrow(sentence);
  else validate();
});

test.each([
  ["bar", '="overdue"', "Chart values must be numbers."],
  ["line", "=1=1", "Chart values must be numbers."],
  ["pie", "=0-1", "Pie charts need non-negative values."],
] as const)(
  "a new %s chart of %s is refused, one that is there stays valid",
  (type, value, sentence) => {
    const rows = [
      ["x", "y"],
      ["a", value],
    ];
    expect(() => addWorksheetChart(workbook(rows), 0, "A1:B2", type, "Title")).toThrow(sentence);
    validateWorkbook(workbook(rows, chart(type, "A1:B2")));
  },
);

test("a heading is typed, not calculated", () => {
  const model = workbook(
    [
      ['="Re"&"gion"', "Amount"],
      ["a", 1],
    ],
    table("T", "A1:B2"),
  );
  expect(() => validateAnalysis(model)).toThrow("Table headings must be plain text.");
});

const summary = (rows: (string | number | boolean)[][], options = {}) => {
  const { cells } = pivotSummary(workbook(rows), 0, `A1:C${rows.length}`, options).sheets[1]!;
  return Object.fromEntries(
    Object.keys(cells)
      .filter((address) => address.startsWith("A"))
      .map((address) => [cells[address]!.value, cells[address.replace("A", "B")]!.value]),
  );
};

test("groups of dates are named as their cells show them, and stay in their order", () => {
  const rows = [["Day", "Amount"], ...[45383, 45323, 45383].map((day) => [day, 1])];
  const model = workbook(rows);
  for (const address of ["A2", "A3", "A4"])
    model.sheets[0]!.cells[address]!.format = { numberFormat: "custom", formatCode: "mmm yyyy" };
  const { A2, A3, B3 } = pivotSummary(model, 0, "A1:B4").sheets[1]!.cells;
  expect([A2!.value, A3!.value, B3!.value]).toEqual(["Feb 2024", "Apr 2024", 2]);
});

test("sums up, counts and averages groups", () => {
  expect(summary(sales)).toEqual({
    Region: "sum of Amount",
    "": 3,
    North: 17,
    South: 5,
    "Grand total": 25,
  });
  const counted = summary(
    [
      ["x", "y"],
      ["a", "text"],
      ["a", ""],
      ["a", 3],
      ["b", ""],
    ],
    {
      aggregate: "count",
    },
  );
  expect(counted).toEqual({ x: "count of y", a: 2, b: 0, "Grand total": 2 });
  // The average of all entries, not of the groups' averages.
  const rows = [
    ["x", "y"],
    ["a", 1],
    ["a", 2],
    ["b", 6],
    ["c", ""],
  ];
  expect(summary(rows, { aggregate: "average" })).toMatchObject({ a: 1.5, c: 0, "Grand total": 3 });
});

test("groups stand in the order of the language", () => {
  const rows = [
    ["x", "y"],
    ["cherry", 1],
    ["Banana", 1],
    ["apple", 1],
  ];
  expect(Object.keys(summary(rows))).toEqual(["x", "apple", "Banana", "cherry", "Grand total"]);
});

test.each<[object, string]>([
  [{ aggregate: "toString" }, "Choose a pivot summary operation."],
  [{ valueField: 0 }, "Choose different row and value columns."],
  [{ valueField: 5 }, "Choose different row and value columns."],
  [{ rowField: 1, valueField: 0 }, "Numeric summaries require numeric source values."],
  [{ name: "DATA" }, "Use a unique summary worksheet name."],
])("%j is refused", (options, sentence) => {
  expect(() => pivotSummary(workbook(sales), 0, "A1:C5", options)).toThrow(sentence);
});
