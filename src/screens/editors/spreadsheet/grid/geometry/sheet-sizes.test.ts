import { expect, test } from "vitest";
import type { WorksheetModel } from "../../../../../workbook/model/workbook-model";
import { SheetValues } from "../../values/sheet-values";
import { lineAt, sizeOf, startOf } from "./lines";
import { sheetSizes, sizesFor } from "./sheet-sizes";

function sizesOf(sheet: Partial<WorksheetModel>, others: WorksheetModel[] = []) {
  const sheets = [{ name: "Sheet1", cells: {}, ...sheet }, ...others];
  return sheetSizes(new SheetValues({ kind: "workbook", sheets }, 0, { editable: true }));
}

const long = "x".repeat(200);

test.each<[string, Partial<WorksheetModel>, number]>([
  ["one line of the usual size", { cells: { A1: { value: long } } }, 30],
  ["a wrapped text", { cells: { A1: { value: long, format: { wrap: true } } } }, 294],
  [
    "a wrapped text over merged columns",
    { cells: { A1: { value: long, format: { wrap: true } } }, merges: ["A1:C1"] },
    104,
  ],
  ["wide characters", { cells: { A1: { value: "日".repeat(70), format: { wrap: true } } } }, 199],
  ["line breaks", { cells: { A1: { value: "a\n\nb", format: { wrap: true } } } }, 66],
  [
    "the result of a formula",
    { cells: { A1: { formula: '=REPT("x",200)', format: { wrap: true } } } },
    294,
  ],
  ["an endless text", { cells: { A1: { value: long + long, format: { wrap: true } } } }, 400],
  ["large letters", { cells: { A1: { value: "a", format: { size: 24 } } } }, 50],
  [
    "a given height",
    { cells: { A1: { value: "a", format: { size: 24 } } }, rowHeights: { 1: 6 } },
    8,
  ],
  ["a lower worksheet", { cells: { A1: { value: "a" } }, defaultRowHeight: 15 }, 28],
  [
    "a lower worksheet that fits no texts",
    { cells: { A1: { value: "a" } }, defaultRowHeight: 15, defaultRowHeightManual: true },
    20,
  ],
])("the height of %s", (_, sheet, height) => {
  expect(sizeOf(sizesOf(sheet).rows, 0)).toBe(height);
});

test("columns are as wide as their characters", () => {
  const { columns } = sizesOf({ columnWidths: { B: 4, AA: 20 }, defaultColumnWidth: 10 });
  expect([0, 1, 2, 26].map((column) => sizeOf(columns, column))).toEqual([92, 60, 92, 172]);
});

test("hidden rows follow a formula that reads another worksheet", () => {
  const filtered = {
    cells: { A1: { value: "Kind" }, A2: { formula: "=Other!A1" }, A3: { value: 2 } },
    autoFilter: {
      ref: "A1:A3",
      columns: [{ column: 0, operator: "equal" as const, values: ["1"] }],
    },
  };
  const heights = (value: number) => {
    const { rows } = sizesOf(filtered, [{ name: "Other", cells: { A1: { value } } }]);
    return [0, 1, 2, 3].map((row) => sizeOf(rows, row));
  };
  expect(heights(1)).toEqual([30, 30, 0, 30]);
  expect(heights(5)).toEqual([30, 0, 0, 30]);
});

test("the grid reaches beyond the last cell and the active one", () => {
  const reach = (cells: WorksheetModel["cells"], activeCell: string) => {
    const model = { kind: "workbook" as const, sheets: [{ name: "Sheet1", cells }] };
    const { rows, columns } = sizesFor(new SheetValues(model, 0, { editable: true }), activeCell);
    return [rows.count, columns.count];
  };
  expect(reach({}, "A1")).toEqual([100, 26]);
  expect(reach({ AB300: { value: 1 } }, "A1")).toEqual([320, 33]);
  expect(reach({}, "B500")).toEqual([520, 26]);
  expect(reach({}, "XFD1048576")).toEqual([1_048_576, 16_384]);
});

test("the row at an offset is the one that shows there", () => {
  const { rows } = sizesOf({
    cells: { A1: { value: "Kind" }, A5: { value: 1 } },
    rowHeights: { 6: 45 },
    autoFilter: { ref: "A1:A5", columns: [{ column: 0, operator: "equal", values: ["1"] }] },
  });
  expect([-5, 29, 30, 59, 60, 119, 120, 1e9].map((offset) => lineAt(rows, offset))).toEqual([
    0, 0, 4, 4, 5, 5, 6, 99,
  ]);
  expect([0, 1, 4, 5, 6, 100].map((row) => startOf(rows, row))).toEqual([0, 30, 30, 60, 120, 2940]);
});
