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
  ...{ B3: "9:00 AM", B4: "5:00 PM" },
  ...{ C1: "$2.50", C2: "$10.25", D1: "15%", D2: "3", E1: "'007" },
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
  ["=B4-B3", "8:00"],
  ["=SUM(B1:B2)", "24:30"],
  ["=SUM(B3:B4)", "26:00"],
  ["=B1+A1", "12/1/2026"],
  ["=(B2-B1)*24*C1", "21.25"],
  ['=IF(A1=0,"",A1+30)', "12/31/2026"],
  ["=IF(D2>5,A1,D2)", "3"],
  ["=MAX(A1:A2)", "12/31/2026"],
  ["=COUNT(A1:A2)", "2"],
  ["=A1<A2", "TRUE"],
  ["=SUM(C1:C2)", "12.75"],
  ["=E1*2", "14"],
])("%s shows %s", (formula, text) => {
  expect(shown(entered({ ...cells, F1: formula }), "F1")).toBe(text);
});

test("a formula gets its format once, and keeps it like one that was chosen", () => {
  const dated = entered({ ...cells, F1: "=A1", F2: "=F1+1" });
  expect(shown(entered({ A1: "5" }, dated), "F2")).toBe("1/6/1900");
  expect(shown(entered({ F1: "=D2" }, dated), "F1")).toBe("1/3/1900");
});

test("a pasted formula gets the format of a date that came with it", () => {
  const text = "12/1/2026\t=A1+30\t=B1+1";
  expect(shown(pasteCells(blankWorkbook(), 0, "A1", { text, read: () => "" }), "C1")).toBe(
    "1/1/2027",
  );
});
