/*
 * Checks rewriteWorksheetReferences for rows and columns that come and go, and for sheets that are
 * removed or renamed. Each call of cases registers a table of formulas for one change. The
 * formulas stand on Sheet1 unless a row names another sheet, and that decides whether references
 * without a sheet name follow the change.
 */
import { expect, test } from "vitest";
import { rewriteWorksheetReferences, type WorksheetChange } from "./worksheet-references";

type Row = [formula: string, rewritten: string, currentSheet?: string];

const cases = (change: WorksheetChange, rows: Row[]) =>
  test.each(rows)("%s becomes %s", (formula, rewritten, currentSheet = "Sheet1") => {
    expect(rewriteWorksheetReferences(formula, currentSheet, change)).toBe(rewritten);
  });

const rows = { sheet: "sheet1", axis: "row" } as const;
const columns = { sheet: "sheet1", axis: "column" } as const;

// The position is zero-based: 4 inserts above row 5, so A5 becomes A7 while A4 stays.
cases({ ...rows, kind: "insert", at: 4, count: 2 }, [
  ["=A5+A4", "=A7+A4"],
  ["=SUM(A1:A10)", "=SUM(A1:A12)"],
  ["=Sheet1!$B$5+A5", "=Sheet1!$B$7+A5", "Sheet2"],
  ["='SHEET1'!b$5 : $c6", "='SHEET1'!B$7 : $C8", "Sheet2"],
  ["=Sheet2!A5:B6+A5!B6+!A5:B6", "=Sheet2!A5:B6+A5!B6+!A5:B6"], // none of this is Sheet1's
  ["='A5 it''s A6'!A7+LOG10 (A5)", "='A5 it''s A6'!A7+LOG10 (A7)"],
  ["=A5:Q1Sales+A5.x+XFE9+A5:A5", "=A7:Q1Sales+A5.x+XFE9+A7:A7"],
  ["A1:C10", "A1:C12"],
]);

// Rows 6 and 7 go. A single cell there becomes #REF!, but a range that keeps some cells shrinks:
// of A6:A9, rows 8 and 9 remain and are now A6:A7.
cases({ ...rows, kind: "delete", at: 5, count: 2 }, [
  ["=SUM(A1:A10)+A6+A9", "=SUM(A1:A8)+#REF!+A7"],
  ["=Sheet1!A6+A6", "=#REF!+A6", "Sheet2"],
  ["=SUM(A6:A9)+SUM(A9:A7)", "=SUM(A6:A7)+SUM(A7:A6)"],
  ["=SUM(Sheet1!A6:'sheet1'!A9)", "=SUM(Sheet1!A6:'sheet1'!A7)"],
]);

cases({ ...columns, kind: "delete", at: 1, count: 1 }, [
  ["=SUM(B1:B3)+SUM(A1:C1)", "=SUM(#REF!)+SUM(A1:B1)"],
]);

cases({ ...rows, kind: "insert", at: 0, count: 1 }, [["=SUM(B5:A1)", "=SUM(B6:A2)"]]);

/**
 * In a defined name only the parts with "$" move, so $A$1 becomes $A$2 while A5 stays. A deleted
 * cell keeps its sheet name there, as in Sheet1!#REF!.
 */
const inName = { ...rows, at: 0, count: 1, nameFormula: true } as const;
cases({ ...inName, kind: "insert" }, [["=Sheet1!$A$1:A5+!$A$1:B9", "=Sheet1!$A$2:A5+!$A$1:B9"]]);
cases({ ...inName, kind: "delete" }, [["=Sheet1!$A$1:A5+Sheet1!A1", "=Sheet1!#REF!+Sheet1!A1"]]);

cases({ sheet: "Sheet2", remove: true }, [
  ["=Sheet2!A1+1+'sheet2'!$A$1:B2", "=#REF!+1+#REF!"],
  ["=Sheet2!Rate+Sheet2!A:A+Sheet2!1:1", "=#REF!+#REF!:A+Sheet2!1:1"],
  ["=Sheet22!A1+A1", "=Sheet22!A1+A1"],
]);

cases({ sheet: "Sales", rename: "Q1 'net'" }, [
  [`=SUM('Sales'!A1:A3)&"Sales!A1"&SalesTotal`, `=SUM('Q1 ''net'''!A1:A3)&"Sales!A1"&SalesTotal`],
]);

test("refuses to move references off the worksheet", () => {
  // A1048576 is in the last row, so a row inserted above leaves it no place on the grid.
  const insert = { ...rows, kind: "insert", at: 0, count: 1 } as const;
  expect(() => rewriteWorksheetReferences("=A1048576", "Sheet1", insert)).toThrow(
    "The operation would move referenced cells outside worksheet limits.",
  );
});
