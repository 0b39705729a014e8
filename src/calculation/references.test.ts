import { expect, test } from "vitest";
import { areaText } from "../formula/cell-area";
import { calculatedTree } from "../formula/formula-tree";
import type { ReferenceLocation, WorksheetEngine } from "../formula/types";
import { smallWorkbook } from "./testing/small-workbook";
import { createWorksheetEngine } from "./worksheet-engine";

function engine(): WorksheetEngine {
  const model = smallWorkbook(
    {
      Sheet1: {
        A1: 1,
        A2: { value: "", type: "text" },
        B2: "=1/0",
        C1: "=(1",
        D1: "Region",
        D2: "North",
        D3: "South",
        D4: "North",
        E1: "Sales",
        E2: 10,
        E3: 20,
        E4: "=E2*3",
        F1: 3,
      },
      Other: { A1: 5 },
    },
    {
      namedRanges: [
        { name: "One", sheet: "Sheet1", ref: "A1" },
        { name: "Five", sheet: "Sheet1", formula: "=5" },
        { name: "Gone", sheet: "Sheet1", ref: "#REF!" },
        { name: "Left", sheet: "Sheet1", formula: "=Sheet1!XFD1" }, // one column back, seen from A1
        {
          name: "Regions",
          sheet: "Other",
          formula: "=OFFSET(Sheet1!$D$1,1,0,COUNTA(Sheet1!$D$1:$D$9)-1)",
        },
        { name: "Same", sheet: "Other", formula: "=Regions" },
        { name: "Endless", sheet: "Other", formula: "=OFFSET(Endless,1,0)" },
      ],
    },
  );
  const sheet = model.sheets[0]!;
  sheet.tables = [{ name: "Orders", ref: "D1:E4" }];
  sheet.autoFilter = {
    ref: "D1:E4",
    columns: [{ column: 3, operator: "equal", values: ["North"] }],
  };
  return createWorksheetEngine(model, "Sheet1");
}

function shown({ sheet, start, end }: ReferenceLocation): string {
  return `${sheet}!${areaText({ start, end })}`;
}

test.each([
  ["$a$1", "Sheet1!A1:A1"],
  ["other!A1:B2", "Other!A1:B2"],
  ["B2:A1", "Sheet1!A1:B2"],
  ["Other!A1:Other!B2", "Other!A1:B2"],
  ["One", "Sheet1!A1:A1"],
  ["Left", "Sheet1!B2:B2"],
  ["Regions", "Sheet1!D2:D4"], // a list that grows
  ["OFFSET(sheet1!Same,0,1)", "Sheet1!E2:E4"],
  ["Orders[Sales]", "Sheet1!E2:E4"],
  ["(A1):(B2)", "Sheet1!A1:B2"],
  ["B2:INDEX(A1:C3,1,1)", "Sheet1!A1:B2"],
  ["OFFSET(A1,1,1)", "Sheet1!B2:B2"],
  ["IF(A1=1,B1:B3,1/0)", "Sheet1!B1:B3"],
  ["CHOOSE(1.9,A1,B1)", "Sheet1!A1:A1"],
  ["INDEX(A1:C3,2,0)", "Sheet1!A2:C2"],
  ["INDEX(A1:C3,0,2)", "Sheet1!B1:B3"],
  ["INDEX(A1:E1,3)", "Sheet1!C1:C1"],
  ['XLOOKUP("South",D1:D4,E1:F4)', "Sheet1!E3:F3"],
  ['XLOOKUP("West",D1:D4,E1:E4,A9)', "Sheet1!A9:A9"],
])("%s lies at %s", (text, expected) => {
  expect(shown(engine().referenceLocation(calculatedTree(text), "C2"))).toBe(expected);
});

test.each([
  ["A1:A100001", "#NUM!"],
  ["A:B", "#ERROR!"],
  ["2:3", "#ERROR!"],
  ["Nowhere!A1", "#REF!"],
  ["Gone", "#REF!"],
  ["Nothing", "#NAME?"],
  ["Five", "#VALUE!"],
  ["Endless", "#CIRCULAR!"],
  ["5", "#REF!"],
  ["A1+1", "#REF!"],
  ["(A1+1)", "#VALUE!"],
  ["SUM(A1)", "#VALUE!"],
  ["A1:Other!A1", "#REF!"],
  ["IF(FALSE,A1)", "#VALUE!"],
  ["CHOOSE(3,A1,B1)", "#VALUE!"],
  ["INDEX(A1:C3,2)", "#REF!"],
  ['XLOOKUP("South",D1:E4,E1:E4)', "#VALUE!"],
  ['XLOOKUP("South",D1:D4,E1:E3)', "#VALUE!"],
  ['XLOOKUP("West",D1:D4,E1:E4)', "#N/A"],
  [`${"(".repeat(65)}A1${")".repeat(65)}`, "#NUM!"],
])("%s fails with %s", (text, error) => {
  expect(() => engine().referenceLocation(calculatedTree(text))).toThrow(error);
});

test("cells remember whether they are blank or failed", () => {
  const { results } = engine().referenceData(calculatedTree("A1:B2"));
  expect(results).toEqual([
    { value: 1, blank: false, reference: true },
    { value: "", blank: true, reference: true },
    { value: "", blank: false, reference: true },
    { error: "#DIV/0!", blank: false, reference: true },
  ]);
  expect(() => engine().referenceData(calculatedTree("C1")).results).toThrow("#ERROR!"); // no worksheet error
});

test.each([
  ['=COUNTIF(Regions,"North")', 2],
  ["=INDEX(Same,2)", "South"],
  ['=SUMIF(Regions,"North",Orders[Sales])', 40],
])("%s is %j", (formula, expected) => {
  expect(engine().evaluate(formula, "Z9")).toBe(expected);
});

test("a cell that nobody looks at is neither calculated nor charged", () => {
  const used = engine();
  const area = used.referenceData(calculatedTree("B1:C3"));
  expect(used.calculationBudget.work).toBe(0);
  expect(area.cell({ row: 1, col: 1 })).toMatchObject({ error: "#DIV/0!" });
  expect(area.part({ start: { row: 1, col: 1 }, end: { row: 2, col: 1 } }).results).toHaveLength(2);
  expect(() => area.results).toThrow("#ERROR!"); // of C1
});

test("subtotals see the rows that the filter shows, and never their own cell", () => {
  const { items } = engine().shownCells(calculatedTree("E1:E5"));
  expect(items.map(({ value }) => value)).toEqual(["Sales", 10, "", 30, ""]);
  expect(engine().evaluate("=SUBTOTAL(9,E1:E9)", "E9")).toBe("#CIRCULAR!");
  expect(engine().forSheet("Other").evaluate("=SUBTOTAL(9,Sheet1!E1:E9)", "E9")).toBe(40);
});

test("a formula is that of the top-left cell", () => {
  expect(engine().referenceFormula(calculatedTree("E4:F9"))).toBe("=E2*3");
  expect(engine().referenceFormula(calculatedTree("E2"))).toBeUndefined();
  expect(engine().referenceMatrix(calculatedTree("E2:F3"))).toEqual([
    [10, ""],
    [20, ""],
  ]);
  expect(() => engine().referenceMatrix(calculatedTree("B2"))).toThrow("#DIV/0!");
});
