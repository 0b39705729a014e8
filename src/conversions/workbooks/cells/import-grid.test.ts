import { expect, test } from "vitest";
import type { GridCell, GridWorkbook } from "../grid-workbook";
import { workbookLines } from "../testing/workbook-lines";
import { importGrid } from "./import-grid";

const range = (row: number, col: number, lastRow: number, lastCol: number) => ({
  start: { row, col },
  end: { row: lastRow, col: lastCol },
});

function book(cells: Record<string, GridCell>, more = {}): GridWorkbook {
  const sheet = {
    name: "Data",
    cells: new Map(Object.entries(cells)),
    merges: [],
    columnWidths: new Map(),
    ...more,
  };
  return { sheets: [sheet], date1904: true, names: [] };
}

const number = (value: number, formula?: string): GridCell => ({
  type: "number",
  value,
  ...(formula && { formula }),
});

test("a copy has values, formulas, formats, widths and what can be merged here", () => {
  const { model, editable, reason } = importGrid(
    book(
      {
        A1: { ...number(5), formatCode: "0.00" },
        B1: { ...number(6, "_xlfn.IFNA(A1,0)+1"), formatCode: "General" },
        C1: { type: "blank", formatCode: "0%" },
        A2: { type: "error", value: "#N/A" },
        B3: { type: "text", value: "" },
      },
      {
        merges: [range(0, 0, 1, 0), range(2, 1, 2, 3)],
        columnWidths: new Map([
          [0, 2.5],
          [1, 150],
        ]),
      },
    ),
    "xls",
  );
  expect(workbookLines(model)).toEqual([
    "dates from 1904",
    "Data!A1 5 {0.00}",
    "Data!B1 6 =IFNA(A1,0)+1",
    "Data!A2 #N/A",
    'Data!B3 ""',
    "Data!A 4 wide",
    "Data!B 100 wide",
    "Data!B3:D3 merged",
  ]);
  expect(editable).toBe(true);
  expect(reason).toBe(
    "Converted XLS copy. Values, supported formulas and dates are imported. Other formatting, charts, macros, connections and advanced features are not imported. 1 unsupported merged ranges were omitted. The original file is unchanged.",
  );
});

test("a number that can't be calculated here stays, and so do the formulas that build on it", () => {
  const { model, reason } = importGrid(
    book({
      A1: number(1),
      A2: number(2),
      B1: number(3, "SUM(A:A)"), // a whole column
      B2: number(4, "B1+1"),
      B3: { ...number(5, "SUM(A1:A2*A1:A2)"), inArray: true },
      B4: number(2, "A1:A2 A2:B2"),
      B5: number(7, "Unknown*2"),
      B6: { type: "error", value: "#NAME?", formula: "Unknown*2" },
      B9: number(7, "A1*3"), // another result than here
      B10: number(8, "#N/A"), // what LibreOffice writes for functions that the format lacks
      B8: { type: "error", value: "#VALUE!", formula: "INDEX(A1:B2,,1)" },
      B7: { type: "text", value: "", formula: 'IF(A1=1,\r\n"",\tA1)' },
    }),
    "ods",
  );
  expect(workbookLines(model).filter((line) => line.includes("!B"))).toEqual([
    "Data!B1 3",
    "Data!B2 4 =B1+1",
    "Data!B3 5",
    "Data!B4 2",
    "Data!B5 7",
    "Data!B6 #NAME? =Unknown*2",
    "Data!B9 7 =A1*3",
    "Data!B10 8",
    "Data!B8 #VALUE! =INDEX(A1:B2,,1)",
    'Data!B7 "" =IF(A1=1, "", A1)',
  ]);
  expect(reason).toContain(
    " 5 unsupported formulas were imported as values. The original file is unchanged.",
  );
});

test("numbers of formulas that lead back to themselves stay, and what is made of them", () => {
  const { model } = importGrid(
    book({
      A1: number(110),
      B1: number(100, "A1-B2"),
      B2: number(10, "B1*0.1"),
      B3: number(100, "IFERROR(B1,0)"),
    }),
    "ods",
  );
  expect(workbookLines(model).filter((line) => line.includes("!B"))).toEqual([
    "Data!B1 100",
    "Data!B2 10",
    "Data!B3 100 =IFERROR(B1,0)",
  ]);
});

test("a total that counts itself is still there to be mended, with all that builds on it", () => {
  const circular = (formula: string): GridCell => ({ type: "text", value: "#CIRCULAR!", formula });
  const lost = number(5, "IFERROR(Unknown,5)");
  const cells = { A1: number(1), A2: circular("SUM(A1:A2)"), A3: circular("A2+1"), A4: lost };
  expect(workbookLines(importGrid(book(cells), "xls").model).slice(2)).toEqual([
    'Data!A2 "#CIRCULAR!" =SUM(A1:A2)',
    'Data!A3 "#CIRCULAR!" =A2+1',
    "Data!A4 5",
  ]);
});

test.each<[string, GridCell]>([
  ["nothing", { type: "blank" }],
  ["0", number(0)],
  ["an empty text", { type: "text", value: "" }],
])(
  "a program that doesn't calculate stores %s, and formulas give their results here",
  (_, none) => {
    const { model, reason } = importGrid(
      book({
        A1: number(100),
        A2: number(300),
        A3: { ...none, formula: "SUM(A1:A2)" },
        A4: { ...none, formula: "A3*2" },
        // These can't be calculated here, and say so in their cells.
        A5: { ...none, formula: "SUM(A:A)" },
        A6: { ...none, formula: "SUM(A1:A2*A1:A2)", inArray: true },
      }),
      "xls",
    );
    expect(workbookLines(model).slice(3)).toEqual([
      "Data!A3 =SUM(A1:A2)",
      "Data!A4 =A3*2",
      "Data!A5 =SUM(A:A)",
      "Data!A6 =SUM(A1:A2*A1:A2)",
    ]);
    expect(reason).not.toContain("imported as values");
  },
);

test("a total stays where only its number is missing, also beside formulas that are lost", () => {
  const none: GridCell = { type: "text", value: "" };
  const cells: Record<string, GridCell> = {
    A1: number(2),
    A2: number(5, "SUM(A:A)"),
    A3: { ...none, formula: "SUM(A1,A1)" },
    A4: { ...none, formula: "A3*3" },
    A5: { ...none, formula: 'IF(A1=2,"",A1)' },
    A6: { ...none, formula: "SUM(A1:A1*A1:A1)", inArray: true },
    A7: { ...none, formula: "COUNT(Unknown)" },
  };
  expect(workbookLines(importGrid(book(cells), "xls").model).slice(2)).toEqual([
    "Data!A2 5",
    'Data!A3 "" =SUM(A1,A1)',
    'Data!A4 "" =A3*3',
    'Data!A5 "" =IF(A1=2,"",A1)',
    'Data!A6 ""',
    'Data!A7 ""',
  ]);
});

test("results that a workbook has no room for are only calculated", () => {
  const value = "x".repeat(32_000);
  const formula = 'REPT("x",32000)';
  const cells = Array.from({ length: 140 }, (_, row): [string, GridCell] => [
    `A${row + 1}`,
    { type: "text", value, formula },
  ]);
  const open = (count: number) =>
    importGrid(book(Object.fromEntries(cells.slice(0, count))), "ods");
  expect(open(1).model.sheets[0]!.cells.A1).toEqual({
    value,
    type: "text",
    formula: `=${formula}`,
  });
  expect(open(140).model.sheets[0]!.cells.A1).toEqual({ formula: `=${formula}` });
});

test("a formula that may not run refuses the file and names its cell", () => {
  expect(() => importGrid(book({ B7: number(1, 'WEBSERVICE("http://a")') }), "xls")).toThrow(
    /^Data!B7: External .* The source file is unchanged\.$/,
  );
});
