import { expect, test } from "vitest";
import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { formatCellValue } from "../../formats/format-cell-value";
import { blankWorkbook, type CellValue } from "../../model/workbook-model";
import { enterCellText } from "./cell-input";

const typed = { A1: "12/1/2026", A2: "12/31/2026", B1: "8:00", B2: "16:30", B3: "20:00", C1: "$5" };

function shown(...formulas: string[]): string {
  let model = blankWorkbook();
  for (const [address, text] of Object.entries(typed))
    model = enterCellText(model, 0, address, text);
  for (const formula of formulas) model = enterCellText(model, 0, "D1", formula);
  const { formula, format } = model.sheets[0]!.cells.D1!;
  const value = createWorksheetEngine(model, "Sheet1").evaluate(formula!, "D1");
  return formatCellValue(value as CellValue, format);
}

test.each([
  ["=A1+30", "12/31/2026"],
  ["=A2-A1", "30"],
  ["=A2-1", "12/30/2026"],
  ["=MAX(A1:A2)", "12/31/2026"],
  ["=B2-B1", "8:30"],
  ["=SUM(B1:B3)", "44:30"],
  ["=(B2-B1)*24", "8.5"],
  ["=SUM(C1:C3)", "$5"],
  ["=COUNT(A1:A2)", "2"],
  ["=VLOOKUP(A2,A1:C2,2,TRUE)", "16:30"],
  ["=IF(C1>3,A1,A2)", "12/1/2026"],
])("%s shows %s", (formula, text) => {
  expect(shown(formula)).toBe(text);
});

test("another formula takes the format of the first one away", () => {
  expect(shown("=B2-B1", "=(B2-B1)*24")).toBe("8.5");
});
