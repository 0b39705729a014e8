import { expect, test } from "vitest";
import { smallPackage, type SmallPackage } from "../../../testing/small-package";
import { importWorkbook } from "../import-workbook";

const limit = "calculations above the local calculation limit; saved cell values are shown";

function reasonFor(rows: string, content: SmallPackage = {}): string {
  const sheets = { Data: `<sheetData>${rows}</sheetData>`, Q4: "<sheetData/>" };
  return importWorkbook(smallPackage({ sheets, ...content })).reason!;
}

test.each([
  "Nowhere",
  // COUNT and IFERROR take errors for an answer: these would show 0.
  "COUNT(B:B)",
  "IFERROR(SUM(2:3)/2,0)",
  "COUNT(Q1:Q4!B2)",
  "IFERROR(COUNT(B1:B100001),0)",
  // Other programs take the cell of the same row, or the whole list.
  "Prices*2",
  "SUMPRODUCT(B1:B2*B1:B2)",
  "OFFSET(B1,0,0,2,1)",
])("=%s keeps a workbook read-only", (formula) => {
  const cells = `<c r="A1"><f>${formula}</f><v>1</v></c><c r="B1"><v>3</v></c>`;
  const reason = reasonFor(`<row r="1">${cells}</row>`, {
    afterSheets:
      '<definedNames><definedName name="Prices">Data!$B$1:$B$9</definedName></definedNames>',
  });
  expect(reason).toContain(
    "contains formula syntax or named ranges that are not supported yet. It",
  );
});

test("numbers that other programs find in a circle keep a workbook read-only", () => {
  const row = '<row r="1"><c r="A1"><f>A1*0.5+2</f><v>4</v></c></row>';
  expect(reasonFor(row, { afterSheets: '<calcPr iterate="1"/>' })).toContain("It stays read-only");
  expect(reasonFor(row)).toContain("gave other results");
});

test("a workbook that takes too long shows its stored results", () => {
  const sum = (_: unknown, at: number) => `<c><f>SUM(A${at + 1}:CV1000)</f></c>`;
  const sums = Array.from({ length: 12 }, sum).join("");
  expect(reasonFor(`<row r="2000">${sums}</row>`)).toContain(limit);
});

test("a name that the other program didn't know either is no reason, whoever reads it first", () => {
  const reader = '<c r="A1"><f>IFERROR(B1,0)</f><v>0</v></c>';
  const cell = '<c r="B1" t="e"><f>Nowhere</f><v>#NAME?</v></c>';
  expect(reasonFor(`<row r="1">${reader}${cell}</row>`)).toBe("");
});
