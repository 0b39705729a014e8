import type { WorkbookModel, WorksheetCell } from "../../../src/workbook/model/workbook-model";
import { largeWorkbook } from "../../../src/workbook/testing/sample-workbook";
import { amount } from "../../lib/trial";

/** 5 worksheets of 18,000 cells. 5,000 of them are formulas that also read another worksheet. */
export function workbookWithFormulas(): WorkbookModel {
  const plain = largeWorkbook(5, amount(18_000, 100));
  const formulas = Object.fromEntries(
    Array.from({ length: amount(1_000, 10) }, (_, at) => {
      const row = at + 1;
      return [`J${row}`, { formula: `=SUM(B${row}:D${row})+Sheet1!$B$${row}` }];
    }),
  );
  return {
    ...plain,
    sheets: plain.sheets.map((sheet) => ({ ...sheet, cells: { ...sheet.cells, ...formulas } })),
  };
}

/** 60,000 formulas on 4 worksheets, which go on from row to row and from sheet to sheet. */
export function longBalance(): WorkbookModel {
  const sheets = Array.from({ length: 4 }, (_, sheet) => {
    const cells: Record<string, WorksheetCell> = {};
    const before = sheet === 0 ? "0" : `Sheet${sheet}!B5000`;
    for (let row = 1; row <= 5_000; row++) {
      cells[`A${row}`] = { value: row % 100 };
      cells[`B${row}`] = { formula: `=${row === 1 ? before : `B${row - 1}`}+A${row}` };
      cells[`C${row}`] = { formula: `=ROUND(B${row}*0.19,2)${row === 1 ? "" : `+C${row - 1}`}` };
      cells[`D${row}`] = { formula: `=IF(C${row}>B${row},C${row}-B${row},0)` };
    }
    return { name: `Sheet${sheet + 1}`, cells, columnWidths: {}, merges: [] };
  });
  return { kind: "workbook", sheets };
}
