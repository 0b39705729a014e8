import { describe, expect, test } from "vitest";
import type { ConditionalFormatRule, ValidationRule } from "../../model/data-rules";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { frozen } from "../../testing/frozen";
import { sampleWorkbook } from "../../testing/sample-workbook";
import { validateWorkbook } from "../../validate-workbook";
import { deleteShownRows, insertDeleteCells, type RowColumnOperation } from "./insert-and-delete";
import { deleteWorksheet } from "../worksheets/add-and-delete";

const rows = (kind: "insert" | "delete", at: number, count = 1) =>
  ({ axis: "row", kind, at, count }) as const;
const columns = (kind: "insert" | "delete", at: number, count = 1) =>
  ({ axis: "column", kind, at, count }) as const;

/** The first worksheet after an edit of what it holds. */
function edited(sheet: Partial<WorksheetModel>, operation: RowColumnOperation): WorksheetModel {
  const model: WorkbookModel = { kind: "workbook", sheets: [{ name: "One", cells: {}, ...sheet }] };
  return insertDeleteCells(frozen(model), 0, operation).sheets[0];
}

const filled = { format: { bold: true } };
const rule = (ref: string): ConditionalFormatRule => ({
  ref,
  operator: "blank",
  values: [],
  format: { bold: true },
});
const custom = (ref: string, formula: string): ValidationRule => ({
  ref,
  type: "custom",
  allowBlank: true,
  message: "",
  formula,
});

describe("a worksheet's parts follow their rows and columns", () => {
  test.each<[string, RowColumnOperation, Partial<WorksheetModel>, Partial<WorksheetModel>]>([
    [
      "three rows above row 5",
      rows("insert", 4, 3),
      {
        cells: { A4: filled, A5: filled, B9: { formula: "=SUM(A1:A10)" } },
        conditionalFormats: [rule("A1:A10"), rule("A1:A4"), rule("A6")],
        merges: ["B6:C6"],
        rowHeights: { "4": 10, "6": 20 },
        printSetup: { area: "A1:C9", repeatRows: "4:5", rowBreaks: [2, 6] },
      },
      {
        cells: { A4: filled, A8: filled, B12: { formula: "=SUM(A1:A13)" } },
        conditionalFormats: [rule("A1:A13"), rule("A1:A4"), rule("A9:A9")],
        merges: ["B9:C9"],
        rowHeights: { "4": 10, "9": 20 },
        printSetup: { area: "A1:C12", repeatRows: "4:8", rowBreaks: [2, 9] },
      },
    ],
    [
      "rows 2 and 3 deleted",
      rows("delete", 1, 2),
      {
        cells: { A1: filled, A3: filled, B4: { formula: "=A2+A5" } },
        conditionalFormats: [rule("A2:A3"), rule("A1:A5")],
        printSetup: { area: "A2:B3", repeatRows: "3", rowBreaks: [3, 4] },
        tables: [{ name: "Gone", ref: "A2:A3" }],
        charts: [{ type: "pie", name: "Left", ref: "A1:B4" }],
      },
      {
        cells: { A1: filled, B2: { formula: "=#REF!+A3" } },
        conditionalFormats: [rule("A1:A3")],
        printSetup: { area: "", repeatRows: "", rowBreaks: [2] },
        tables: [],
        charts: [{ type: "pie", name: "Left", ref: "A1:B2" }],
      },
    ],
    [
      "column B deleted",
      columns("delete", 1),
      {
        merges: ["A1:B1", "A2:C2"],
        columnWidths: { A: 5, B: 6, AA: 7 },
        printSetup: { repeatColumns: "A:B", columnBreaks: ["B", "C", "D"] },
        autoFilter: {
          ref: "A1:C9",
          columns: [
            { column: 1, operator: "blank", values: [] },
            { column: 2, operator: "blank", values: [] },
          ],
        },
      },
      {
        merges: ["A2:B2"],
        columnWidths: { A: 5, Z: 7 },
        printSetup: { repeatColumns: "A:A", columnBreaks: ["B", "C"] },
        autoFilter: { ref: "A1:B9", columns: [{ column: 1, operator: "blank", values: [] }] },
      },
    ],
    [
      "the break before row 2 falls away with row 1",
      rows("delete", 0),
      { printSetup: { rowBreaks: [2] } },
      { printSetup: { rowBreaks: [] } },
    ],
    [
      "a title column written with a colon alone moves left",
      columns("delete", 0),
      { printSetup: { repeatColumns: "C:" } },
      { printSetup: { repeatColumns: "B:B" } },
    ],
  ])("%s", (_, operation, before, after) => {
    expect(edited(before, operation)).toEqual({ name: "One", cells: {}, ...after });
  });

  test.each([
    ["its heading row is deleted", rows("delete", 1)],
    ["only the heading row remains", rows("delete", 2, 9)],
    ["all of it is deleted", columns("delete", 0, 3)],
  ])("a filter ends when %s", (_, operation) => {
    expect(edited({ autoFilter: { ref: "A2:B4", columns: [] } }, operation)).toEqual({
      name: "One",
      cells: {},
    });
  });
});

describe("a rule outlives its first cell", () => {
  test.each([
    ["=A2>5", rows("delete", 1), "A2:A9", "=A2>5"],
    ["=COUNTIF($A$2:$A$10,A2)=1", rows("delete", 0, 3), "A1:A7", "=COUNTIF($A$1:$A$7,A1)=1"],
    ["=A2>A1", rows("delete", 1), "A2:A9", "=A2>A1"], // in order
    ["=A2>$B$9", rows("delete", 8), "A2:A9", "=A2>#REF!"],
    ["=A2>A1", rows("insert", 1), "A3:A11", "=A3>A1"],
  ])("%s after %j", (formula, operation, ref, expected) => {
    const sheet = { validations: [custom("A2:A10", formula)] };
    expect(edited(sheet, operation).validations).toEqual([custom(ref, expected)]);
  });
});

test("new table columns have headings of their own", () => {
  const model = frozen(sampleWorkbook());
  const wider = insertDeleteCells(model, 2, columns("insert", 1, 2));
  const widest = insertDeleteCells(wider, 2, columns("insert", 1));
  const { cells, tables } = widest.sheets[2];
  expect([cells.B1.value, cells.C1.value, cells.D1.value]).toEqual([
    "Column3",
    "Column1",
    "Column2",
  ]);
  expect(tables).toEqual([{ name: "Orders", ref: "A1:F4" }]);
});

test("a summary keeps to its columns", () => {
  const model = frozen(sampleWorkbook());
  const source = (operation: RowColumnOperation) =>
    insertDeleteCells(model, 2, operation).sheets[3].pivotSource;
  expect(source(columns("insert", 1))).toMatchObject({ ref: "A1:D4", rowField: 0, valueField: 2 });
  expect(source(columns("insert", 0))).toMatchObject({ ref: "B1:D4", rowField: 0, valueField: 1 });
  expect(source(columns("delete", 2))).toMatchObject({ ref: "A1:B4", rowField: 0, valueField: 1 });
  expect(source(columns("delete", 0))).toMatchObject({ ref: "#REF!" });
  const strange = { ...model.sheets[3], pivotSource: { sheet: "Analysis", ref: 7 } };
  const sheets = model.sheets.with(3, strange as unknown as WorksheetModel);
  expect(insertDeleteCells({ ...model, sheets }, 2, rows("insert", 0)).sheets[3]).toBe(strange);
});

test("only rows that the filter shows are deleted, in one step", () => {
  const { sheets } = sampleWorkbook();
  const values = ["no", "yes", "no", "yes", "yes", "no", "yes"];
  const cells = Object.fromEntries(values.map((value, at) => [`A${at + 2}`, { value }]));
  const autoFilter = {
    ref: "A1:A8",
    columns: [{ column: 0, operator: "equal" as const, values: ["yes"] }],
  };
  const total = { formula: "=SUM(Filtered!A1:A8)+Filtered!A4+Filtered!A5" };
  const filtered = { name: "Filtered", cells, autoFilter };
  const model = {
    kind: "workbook" as const,
    sheets: [filtered, { ...sheets[1], cells: { A1: total } }],
  };
  const read = (address: string) => cells[address]?.value ?? "";
  const left = deleteShownRows(frozen(model), 0, "B6:A2", read);
  expect(Object.entries(left.sheets[0].cells)).toEqual([
    ["A2", { value: "no" }],
    ["A3", { value: "no" }],
    ["A4", { value: "no" }],
    ["A5", { value: "yes" }],
  ]);
  expect(left.sheets[0].autoFilter).toEqual({ ...autoFilter, ref: "A1:A5" });
  expect(left.sheets[1].cells.A1.formula).toBe("=SUM(Filtered!A1:A5)+Filtered!A3+#REF!");
  expect(left.structureEditVersion).toBe(1);
  expect(() => deleteShownRows(model, 0, "A2", read)).toThrow("Choose a valid row or column");
  expect(() => deleteShownRows(model, 0, "A1:B1048576", read)).toThrow("Choose a valid row or");
});

test.each([
  [rows("delete", 0, 1_001)],
  [rows("insert", -1)],
  [columns("delete", 16_383, 2)],
  [{ ...rows("insert", 0), axis: "cell" as "row" }],
])("refuses %j", (operation) => {
  expect(() => edited({}, operation)).toThrow("Choose a valid row or column operation.");
});

test.each<[string, RowColumnOperation, Partial<WorksheetModel>]>([
  [
    "The operation would move data outside worksheet limits.",
    rows("insert", 5),
    { cells: { A1048576: filled } },
  ],
  [
    "Page breaks would move outside worksheet limits.",
    columns("insert", 5),
    { printSetup: { columnBreaks: ["XFD"] } },
  ],
  [
    "Row heights would move outside worksheet limits.",
    rows("insert", 5),
    { rowHeights: { "1048576": 9 } },
  ],
  [
    "Column widths would move outside worksheet limits.",
    columns("insert", 5),
    { columnWidths: { XFD: 9 } },
  ],
  [
    "The operation would move referenced cells outside worksheet limits.",
    rows("insert", 5),
    { cells: { A1: { formula: "=A1048576" } } },
  ],
])("%s", (sentence, operation, sheet) => {
  expect(() => edited(sheet, operation)).toThrow(sentence);
});

test("a deleted worksheet leaves #REF! behind", () => {
  const model = frozen(sampleWorkbook());
  const cells = { A1: { formula: "='bob''s rules'!A1+'Bob''s rules'!Rate" } };
  const names = [
    ...model.namedRanges!,
    { name: "City", sheet: "Bob's rules", ref: "B2" },
    { name: "Cities", sheet: "Bob's rules", formula: "=COUNTA('Bob''s rules'!$B$2:$B$9)" },
  ];
  const sheets = model.sheets.with(0, { ...model.sheets[0], cells });
  const left = deleteWorksheet(frozen({ ...model, sheets, namedRanges: names }), 1);
  validateWorkbook(left);
  expect(left.sheets[0].cells.A1.formula).toBe("=#REF!+#REF!");
  expect(left.namedRanges!.slice(-2)).toEqual([
    { name: "City", sheet: "Bob's rules", ref: "#REF!" },
    { name: "Cities", sheet: "Sales", formula: "=COUNTA(#REF!)" },
  ]);
  expect(left.namedRanges!.filter(({ name }) => name === "Rate")).toHaveLength(1);
  const only = { ...model, sheets: model.sheets.slice(0, 1) };
  expect(() => deleteWorksheet(only, 0)).toThrow("Keep at least one worksheet.");
});
