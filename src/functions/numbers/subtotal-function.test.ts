import { expect, test } from "vitest";
import { smallWorkbook, type TypedCells } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

const cells: TypedCells = {
  A1: 1,
  A2: 2,
  A3: 3,
  A4: 4,
  B1: 1,
  B2: "x",
  B4: "",
  C1: 1,
  C2: "=1/0",
  C3: "=(SUBTOTAL(9,A1:A4)*2)",
  C4: 3,
  D1: 1e200,
  D2: 1e200,
  E1: "Name",
  E2: "shown",
  E3: "hidden",
  E4: "shown",
};

function engineOf(cells: TypedCells) {
  const { sheets } = smallWorkbook({ Sheet1: cells, Other: { A1: 5, Z99: 7 } });
  sheets[0]!.autoFilter = {
    ref: "E1:E4",
    columns: [{ column: 4, operator: "equal", values: ["shown"] }],
  };
  return createWorksheetEngine({ sheets }, "Sheet1");
}

test.each([
  ["SUBTOTAL(9,A1:A4)", 7], // without the hidden row
  ["SUBTOTAL(109,A1:A4)", 7],
  ["SUBTOTAL(1,A1:A4)", 7 / 3],
  ["SUBTOTAL(TRUE,A1:A2)", 1.5],
  ['SUBTOTAL("9.7",A1:A2,A4)', 7],
  ["SUBTOTAL(4,A1:A4)", 4],
  ["SUBTOTAL(5,A1:A4)", 1],
  ["SUBTOTAL(6,A1:A4)", 8],
  ["SUBTOTAL(10,A1:A2)", 0.5],
  ["SUBTOTAL(11,A1:A2)", 0.25],
  ["SUBTOTAL(7,A2:A4)", Math.SQRT2],
  ["SUBTOTAL(8,A1:A2)", 0.5],
  ["SUBTOTAL(7,A1)", "#DIV/0!"],
  ["SUBTOTAL(8,A1)", 0],
  ["SUBTOTAL(3,B1:B5)", 3], // an empty text counts, a blank cell does not
  ["SUBTOTAL(2,B1:B5)", 1],
  ["SUBTOTAL(1,B2:B5)", "#DIV/0!"],
  ["SUBTOTAL(5,B2:B5)", 0],
  ["SUBTOTAL(9,C1:C4)", "#DIV/0!"],
  ["SUBTOTAL(2,C1:C4)", 2],
  ["SUBTOTAL(3,C1:C4)", 3],
  ["SUBTOTAL(6,D1:D2)", "#NUM!"],
  ["SUBTOTAL(0,A1)", "#VALUE!"],
  ["SUBTOTAL(12,A1)", "#VALUE!"],
  ["SUBTOTAL(100,A1)", "#VALUE!"],
  ["SUBTOTAL(9)", "#VALUE!"],
  ["SUBTOTAL(9,5)", "#REF!"],
  ["SUBTOTAL(9,Z98:Z100)", "#CIRCULAR!"],
  ["SUBTOTAL(9,Other!Z98:Z100)", 7],
])("%s is %j", (formula, expected) => {
  expect(engineOf(cells).evaluate(`=${formula}`, "Z99")).toEqual(expected);
});

test("cells are charged, and what is calculated for them", () => {
  const engine = engineOf({ A1: 1, A2: "=1+2", E2: "shown" });
  engine.evaluate("=SUBTOTAL(9,A1:A2)", "Z99");
  const call = 1 + 3;
  const code = 1 + 1; // one part, one expression
  const cells = 2;
  const formula = 1; // of A2
  expect(engine.calculationBudget.work).toBe(call + code + cells + formula);
});
