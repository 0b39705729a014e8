import { expect, test } from "vitest";
import { smallWorkbook } from "../../../calculation/testing/small-workbook";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { frozen } from "../../testing/frozen";
import { validateWorkbook } from "../../validate-workbook";
import { moveCells } from "./move-cells";

/** The formula of a cell after cells of the worksheet One were moved. */
function formulaAfter(formula: string, at: string, moved: string, to: string): string | undefined {
  const [sheet, cell] = to.split("!") as [string, string];
  const [home, address] = at.split("!") as [string, string];
  const names = [
    { name: "Rate", sheet: "One", formula: "=1" },
    { name: "Rate", scope: "One", sheet: "One", formula: "=2" },
  ];
  const model = smallWorkbook({ One: {}, Two: {} }, { namedRanges: names });
  const place = ({ name }: WorksheetModel) => name === home;
  model.sheets.find(place)!.cells[address] = { formula };
  const target = model.sheets.findIndex(({ name }) => name === sheet);
  const result = moveCells(
    frozen(model),
    { sheetIndex: 0, selection: moved },
    { sheetIndex: target, cell },
  );
  const formulas = result.sheets.flatMap(({ cells }) => Object.values(cells));
  expect(formulas).toHaveLength(1);
  return formulas[0]!.formula;
}

// As LibreOffice follows them.
test.each([
  // A reference goes along when all of its cells do.
  ["=A1+$A$1+a$2", "One!J1", "A1:A3", "One!E1", "=E1+$E$1+E$2"],
  ["=SUM(A1:A3)+SUM(A2:$A$3)", "One!J1", "A1:A3", "One!E1", "=SUM(E1:E3)+SUM(E2:$E$3)"],
  ["=SUM(A1:A4)+SUM(A1:B3)+A4", "One!J1", "A1:A3", "One!E1", "=SUM(A1:A4)+SUM(A1:B3)+A4"],
  ["=SUM(A1:A3)+A1", "One!J1", "A1:A3", "One!A2", "=SUM(A2:A4)+A2"],
  // What was in the new place is gone, and references to it read what came.
  ["=E1+SUM(E1:E3)", "One!J1", "A1:A3", "One!E1", "=E1+SUM(E1:E3)"],
  // A moved formula goes on reading the same cells.
  ["=A1+B2+A5+$B$1", "One!A2", "A1:A3", "One!E1", "=E1+B2+A5+$B$1"],
  [
    "=A1+B2+$B$1+Two!C1+SUM(A1:A3)+SUM(A1:A5)",
    "One!A2",
    "A1:A3",
    "Two!E1",
    "=E1+'One'!B2+'One'!$B$1+Two!C1+SUM(E1:E3)+SUM('One'!A1:A5)",
  ],
  ["=One!A1+A1+'one'!A1:One!A3", "Two!J1", "A1:A3", "One!E1", "=One!E1+A1+'one'!E1:One!E3"],
  ["=One!A1+A1+One!A1:One!A3", "Two!J1", "A1:A3", "Two!E1", "=E1+A1+E1:E3"],
  ["=SUM(A1:A3)*Rate", "One!J1", "A1:A3", "Two!E1", "=SUM('Two'!E1:E3)*Rate"],
  ['=Rate+One!Rate&"A1"', "One!A2", "A1:A3", "Two!E1", `='One'!Rate+One!Rate&"A1"`],
])("%s in %s is, with %s moved to %s, %s", (formula, at, moved, to, expected) => {
  expect(formulaAfter(formula, at, moved, to)).toBe(expected);
});

const look = { format: { bold: true }, note: { author: "Ann", text: "Why?" } };
const always = { allowBlank: true, message: "" };
const red = { color: "#c00000" };

function fullWorkbook(): WorkbookModel {
  const model = smallWorkbook(
    {
      One: {
        A1: "Name",
        B1: "Sum",
        A2: "x",
        B2: { value: 5, type: "number", ...look },
        A9: "left",
      },
      Two: { E1: "old", E9: "=SUM(One!A1:B3)" },
    },
    {
      namedRanges: [
        { name: "All", sheet: "One", ref: "A1:B3" },
        { name: "More", sheet: "One", ref: "A1:B4" },
        { name: "Double", sheet: "One", formula: "=One!$B$2*2" },
        { name: "Beside", sheet: "One", formula: "=One!B2" },
      ],
    },
  );
  Object.assign(model.sheets[0]!, {
    merges: ["A3:B3"],
    validations: [
      { ref: "B2:B3", type: "custom", ...always, formula: "=B2<$A$9" },
      { ref: "D1:D3", type: "custom", ...always, formula: "=D1<>B1" },
      { ref: "F1:F4", type: "custom", ...always, formula: "=F1<>B1" },
    ],
    conditionalFormats: [
      { ref: "A1:A9", kind: "formula", formula: "=$B$2>A1", format: red },
      { ref: "B2", operator: "blank", values: [], format: red },
    ],
    autoFilter: { ref: "A1:B3", columns: [{ column: 0, operator: "contains", values: [""] }] },
    charts: [{ type: "bar", name: "Sums", ref: "A1:B2" }],
    printSetup: { area: "A1:B3" },
  });
  return validateWorkbook(model);
}

test("formats, notes, names, rules, merges, the filter, charts and print area go along", () => {
  const model = frozen(fullWorkbook());
  const from = { sheetIndex: 0, selection: "A1:B3" };
  const within = validateWorkbook(moveCells(model, from, { sheetIndex: 0, cell: "H5" }));
  expect(within.namedRanges).toMatchObject([
    { ref: "H5:I7" },
    { ref: "A1:B4" },
    { formula: "=One!$I$6*2" },
    { formula: "=One!B2" }, // means another cell wherever it is used
  ]);
  expect(within.sheets[0]).toMatchObject({
    cells: { A9: { value: "left" }, H5: { value: "Name" }, I6: { value: 5, ...look } },
    merges: ["H7:I7"],
    validations: [
      { ref: "I6:I7", formula: "=I6<$A$9" },
      { ref: "D1:D3", formula: "=D1<>I5" },
      { ref: "F1:F4", formula: "=F1<>B1" }, // reads B4, too
    ],
    conditionalFormats: [{ ref: "A1:A9", formula: "=$I$6>A1" }, { ref: "I6:I6" }],
    autoFilter: { ref: "H5:I7", columns: [{ column: 7 }] },
    charts: [{ ref: "H5:I6" }],
    printSetup: { area: "H5:I7" },
  });
  expect(Object.keys(within.sheets[0]!.cells)).toEqual(["A9", "H5", "I5", "H6", "I6"]);

  const other = validateWorkbook(moveCells(model, from, { sheetIndex: 1, cell: "E1" }));
  expect(other.namedRanges).toMatchObject([
    { sheet: "Two", ref: "E1:F3" },
    { sheet: "One", ref: "A1:B4" },
    { sheet: "One", formula: "='Two'!$F$2*2" },
    { formula: "=One!B2" },
  ]);
  expect(other.sheets).toMatchObject([
    {
      cells: { A9: { value: "left" } },
      merges: [],
      validations: [{ ref: "D1:D3", formula: "=D1<>'Two'!F1" }, { ref: "F1:F4" }],
      conditionalFormats: [{ ref: "A1:A9", formula: "='Two'!$F$2>A1" }],
      charts: [],
    },
    {
      cells: { E1: { value: "Name" }, F2: { value: 5, ...look }, E9: { formula: "=SUM(E1:F3)" } },
      merges: ["E3:F3"],
      validations: [{ ref: "F2:F3", formula: "=F2<'One'!$A$9" }],
      conditionalFormats: [{ ref: "F2:F2" }],
      autoFilter: { ref: "E1:F3", columns: [{ column: 4 }] },
      charts: [{ ref: "E1:F2" }],
    },
  ]);
  expect(other.sheets[0]).not.toHaveProperty("autoFilter");
});

test("formulas in tables go on reading their row and their table", () => {
  const cells = { A1: "Price", B1: "Tax", A2: 10, B2: "=[@Price]*2", A3: 20, B3: "=SUM([Price])" };
  const model = smallWorkbook({ One: { ...cells, E1: "=SUM(Sales[Tax])", F1: "VAT" } });
  model.sheets[0]!.tables = [{ name: "Sales", ref: "A1:B3" }];
  const formulas = (selection: string, cell: string) => {
    const moved = moveCells(frozen(model), { sheetIndex: 0, selection }, { sheetIndex: 0, cell });
    return Object.values(moved.sheets[0]!.cells).flatMap(({ formula }) => formula ?? []);
  };
  expect(formulas("B2:B3", "D2")).toEqual([
    "=SUM(Sales[Tax])",
    "=Sales[@Price]*2",
    "=SUM(Sales[Price])",
  ]);
  expect(formulas("B2", "D7")).toContain("='One'!$A$2*2");
  expect(formulas("A1:B3", "D7")).toEqual(["=SUM(Sales[Tax])", "=[@Price]*2", "=SUM([Price])"]);
  expect(formulas("F1", "B1")).toContain("=SUM(Sales[VAT])");
});

test.each<[string, Partial<WorksheetModel>, string, string, string]>([
  ["part of merged cells", { merges: ["B2:D2"] }, "B2:C3", "F1", "Select all of the merged cells"],
  ["cells behind merged ones", { merges: ["B5:D5"] }, "A1:B1", "B5", "Unmerge the existing cells"],
  ["merged cells across others", { merges: ["B2:D2", "B9:C9"] }, "B9:C9", "D2", "Merged ranges"],
  ["cells off the worksheet", {}, "A1:B1", "XFD1", "Paste exceeds worksheet boundaries."],
  [
    "cells around a hidden row",
    { autoFilter: { ref: "A1:A3", columns: [{ column: 0, operator: "equal", values: ["3"] }] } },
    "A1:A3",
    "F1",
    "rows that the filter hides",
  ],
  [
    "a value that the new place refuses",
    {
      validations: [
        { ref: "F1:F9", type: "textLength", ...always, operator: "lessThan", values: ["1"] },
      ],
    },
    "A1",
    "F2",
    "F2: ",
  ],
])("%s are not moved", (_, parts, selection, cell, reason) => {
  const model = smallWorkbook({ One: { A1: 1, B1: 2, A2: 2, A3: 3 } });
  Object.assign(model.sheets[0]!, parts);
  expect(() =>
    moveCells(frozen(model), { sheetIndex: 0, selection }, { sheetIndex: 0, cell }),
  ).toThrow(reason);
});
