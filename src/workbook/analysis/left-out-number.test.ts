import { expect, test } from "vitest";
import { smallWorkbook, type TypedCells } from "../../calculation/testing/small-workbook";
import { chartsWithout, totalsWithout } from "./left-out-number";

type Line = (string | number)[];

/** A "#" stands for the line's own column or row. */
function workbookWith(line: Line, nameOf: (at: number) => string) {
  const cells = line.map((cell, at) => [
    nameOf(at + 1),
    typeof cell === "string" ? cell.replace(/#(\d+)/g, (_, at) => nameOf(Number(at))) : cell,
  ]);
  return smallWorkbook({ Sheet1: Object.fromEntries(cells) as TypedCells });
}

const inColumn = (at: number) => `B${at}`;
const inRow = (at: number) => `${String.fromCharCode(64 + at)}2`;

test.each<[string, Line, number, number[]]>([
  ["a line above the total", ["Days", 5, 7, 500, "=SUM(#2:#3)"], 4, [5]],
  ["… and a blank row", ["Days", 5, 7, 500, "", "=SUM(#2:#3)*1.19", "=AVERAGE(#2:#3)"], 4, [6, 7]],
  ["a year above the list", [1, 2026, 5, 7, "=SUM(#3:#4)"], 2, []],
  ["a line of the list", ["Days", 5, 7, 500, "=SUM(#2:#4)"], 4, []],
  ["what another formula reads", ["Days", 5, 7, 500, "=SUM(#2:#3)", "=#5/#4"], 4, []],
  ["a line below the total", ["Days", 5, 7, "=SUM(#2:#3)", 500], 5, []],
  ["another list", [5, 7, "Plan", 12, "=SUM(#1:#2)"], 4, []],
  ["… that has a total", [5, 7, "", 8, 9, 500, "=SUM(#1:#2)", "=SUM(#4:#5)"], 6, [8]],
  ["a quarter's total", [5, 7, 12, 8, 9, "=SUM(#1:#2,#4:#5)"], 3, []],
  ["… and the last one", [5, 7, 12, 8, 9, 17, "=SUM(#1:#2,#4:#5)"], 6, []],
  ["a number that is looked up", [5, 7, 8, "=MATCH(7,#1:#2,0)"], 3, []],
])("%s: %j", (_, line, typed, totals) => {
  for (const name of [inColumn, inRow])
    expect(totalsWithout(workbookWith(line, name), 0, name(typed))).toEqual(totals.map(name));
});

test("what stands right below a heading is a part of the list, what stands beside a name may be its number", () => {
  const line = ["Days", 500, 5, 7, "=SUM(#3:#4)"];
  expect(totalsWithout(workbookWith(line, inColumn), 0, "B2")).toEqual(["B5"]);
  expect(totalsWithout(workbookWith(line, inRow), 0, "B2")).toEqual([]);
});

test("a day and a rate are no amounts", () => {
  for (const numberFormat of ["date", "percent"] as const) {
    const model = workbookWith([5, 7, 8, "=SUM(#1:#2)"], inColumn);
    model.sheets[0]!.cells.B3!.format = { numberFormat };
    expect(totalsWithout(model, 0, "B3")).toEqual([]);
  }
});

test("a line that is left out is told at its first number", () => {
  const cells = { ...{ A1: 5, A2: 7, A3: 8, A4: "=SUM(A1:A2)" }, B1: 5, B2: 7, B3: 8 };
  const model = smallWorkbook({ Sheet1: { ...cells, B4: "=SUM(B1:B2)" } });
  expect(totalsWithout(model, 0, "A3")).toEqual(["A4"]);
  expect(totalsWithout(model, 0, "B3")).toEqual([]);
});

test("a total of a table's column may stand anywhere", () => {
  const cells = { A1: "Item", B1: "Cost", A2: "Rent", B2: 900, A3: "Food", B3: 300, B4: 80, A4: 1 };
  const total = { A1: "=SUM(Costs[Cost])", A2: "=SUM(List!B2:B2)" };
  const model = smallWorkbook({ List: cells, "My year": total });
  model.sheets[0]!.tables = [{ name: "Costs", ref: "A1:B3" }];
  expect(totalsWithout(model, 0, "B4")).toEqual(["'My year'!A1"]);
  expect(totalsWithout(model, 0, "A4")).toEqual([]);
});

test("a total beside a list that grows is told, and no balance of each line", () => {
  const cells = { A1: "Cash", A2: 5, A3: 7, A4: 8, D1: "=SUM(A$2:$A3)", D2: "=SUM(A2:A3)*2" };
  const balances = { B2: "=SUM(A$2:A2)", B3: "=SUM(A$2:A3)" };
  const model = smallWorkbook({
    Sheet1: { ...cells, ...balances },
    Year: { A9: "=SUM(Sheet1!A2:A3)" },
  });
  expect(totalsWithout(model, 0, "A4")).toEqual(["D1", "D2", "Year!A9"]);
});

test("the line below a chart is told at its first number", () => {
  const cells = {
    B1: "Oslo",
    C1: "Rome",
    A2: 2025,
    B2: 5,
    C2: 7,
    A3: 2026,
    B3: 6,
    C3: 8,
    A4: 2027,
  };
  const model = smallWorkbook({ Sheet1: cells });
  model.sheets[0]!.charts = [
    { name: "Cities", type: "line", ref: "A1:C2" },
    { name: "Oslo", type: "bar", ref: "A1:B3" },
  ];
  const told = ["A3", "B3", "C3", "A4", "B4"].map((typed) => chartsWithout(model, 0, typed));
  expect(told).toEqual([[], ["Cities"], [], [], ["Oslo"]]);
});
