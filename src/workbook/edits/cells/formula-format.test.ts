import { expect, test } from "vitest";
import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { formatCellValue } from "../../formats/format-cell-value";
import { blankWorkbook, type CellValue } from "../../model/workbook-model";
import { enterCellText } from "./cell-input";
import { pasteCells } from "./paste-cells";

const sheet = blankWorkbook().sheets[0]!;

function entered(cells: Record<string, string>, model = blankWorkbook()) {
  for (const [address, text] of Object.entries(cells))
    model = enterCellText(model, 0, address, text);
  return model;
}

const cells = {
  ...{ A1: "12/1/2026", A2: "12/31/2026", B1: "8:00", B2: "16:30" },
  ...{ C1: "$2.50", C2: "$10.00", D1: "15%", D2: "3", E1: "'007" },
};

function shown(model = blankWorkbook(), address: string) {
  const { formula = "", format } = model.sheets[0]!.cells[address]!;
  const result = createWorksheetEngine(model, sheet.name).evaluate(formula, address);
  return formatCellValue(result as CellValue, format);
}

test.each([
  ["=DATE(2026,12,31)", "12/31/26"],
  ["=A1", "12/1/2026"],
  ["=A1+30", "12/31/2026"],
  ["=D2+A1", "12/4/2026"],
  ["=A2-A1", "30"],
  ["=B2-B1", "8:30"],
  ["=(B2-B1)*24*C1", "$21.25"],
  ["=D2*C1", "$7.50"],
  ["=C1*D1", "$0.38"],
  ["=C2/(1+D1)", "$8.70"],
  ["=C2/C1", "4"],
  ["=-SUM(C1:C2)", "-$12.50"],
  ["=IF(A1>0,ROUND(C1,0),D1)", "$3.00"],
  ["=SUMIFS(D1:D2,A1:A2,A1)", "15%"],
  ["=SUMIFS(D2:D2,A2:A2,A2)", "3"],
  ["=COUNT(A1:A2)", "2"],
  ["=A1<A2", "TRUE"],
  ["=C1&D1", "2.50.15"],
  ["=E1*2", "14"],
])("%s shows %s", (formula, text) => {
  expect(shown(entered({ ...cells, F1: formula }), "F1")).toBe(text);
});

test("a formula gets its format once, and keeps it like one that was chosen", () => {
  const dated = entered({ ...cells, F1: "=A1", F2: "=F1+1" });
  expect(shown(entered({ A1: "5" }, dated), "F2")).toBe("1/6/1900");
  expect(shown(entered({ F1: "=C1" }, dated), "F1")).toBe("1/2/1900");
});

test("a pasted formula gets the format of a date that came with it", () => {
  const text = "12/1/2026\t=A1+30\t=B1+1";
  expect(shown(pasteCells(blankWorkbook(), 0, "A1", { text, read: () => "" }), "C1")).toBe(
    "1/1/2027",
  );
});
