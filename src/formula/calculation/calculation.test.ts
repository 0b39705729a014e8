import { expect, test } from "vitest";
import type { WorkbookModel, WorksheetCell } from "../../workbook/model/workbook-model";
import { assertWorkbookCalculation } from "./assert-calculation";
import { createWorkbookEngine } from "./workbook-engine";

type Cells = Record<string, string | number | boolean | WorksheetCell>;

function workbook(sheets: Record<string, Cells>): WorkbookModel {
  return {
    kind: "workbook",
    sheets: Object.entries(sheets).map(([name, cells]) => ({
      name,
      cells: Object.fromEntries(
        Object.entries(cells).map(([address, cell]) => [address, storedCell(cell)]),
      ),
    })),
  };
}

function storedCell(cell: string | number | boolean | WorksheetCell): WorksheetCell {
  if (typeof cell === "object") return cell;
  return typeof cell === "string" && cell.startsWith("=") ? { formula: cell } : { value: cell };
}

test.each([
  ["=-2^2", 4],
  ["=2^3^2", 64],
  ["=50%%", 0.005],
  ["=-5%", -0.05],
  ["=1=1=TRUE", true],
  ["=SUM(A1:A3)", 3],
  ["=SUM(A1:A3)*2", 6],
  ["=A4=0", true],
  ["=A4", 0],
  ["='Other'!A1", 7],
  ["=SUM(Other!A1:Other!A2)", 15],
  ["=SUM((A1):(A3))", 3],
  ["=1/0", "#DIV/0!"],
  ["=(1", "#ERROR!"],
])("%s is %j", (formula, expected) => {
  const model = workbook({ Sheet1: { A1: 1, A2: "x", A3: 2 }, Other: { A1: 7, A2: 8 } });
  expect(createWorkbookEngine(model.sheets, "Sheet1", model).evaluate(formula, "Z9")).toBe(
    expected,
  );
});

test("a long balance", () => {
  const cells: Cells = { A1: 1 };
  for (let row = 2; row <= 5000; row++) cells[`A${row}`] = `=A${row - 1}+1`;
  const model = workbook({ Sheet1: cells });
  const engine = createWorkbookEngine(model.sheets, "Sheet1", model);
  expect(engine.evaluate("=A4999+1", "A5000")).toBe(5000);
  expect(assertWorkbookCalculation(model).calculationStatus()).toEqual(engine.calculationStatus());
});
