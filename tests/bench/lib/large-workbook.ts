import type { WorkbookModel } from "../../../src/workbook/model/workbook-model";
import { largeWorkbook } from "../../../src/workbook/testing/sample-workbook";

/** 5 worksheets of 18,000 cells. 5,000 of them are formulas that also read another worksheet. */
export function workbookWithFormulas(): WorkbookModel {
  const plain = largeWorkbook(5, 18_000);
  const formulas = Object.fromEntries(
    Array.from({ length: 1_000 }, (_, at) => {
      const row = at + 1;
      return [`J${row}`, { formula: `=SUM(B${row}:D${row})+Sheet1!$B$${row}` }];
    }),
  );
  return {
    ...plain,
    sheets: plain.sheets.map((sheet) => ({ ...sheet, cells: { ...sheet.cells, ...formulas } })),
  };
}
