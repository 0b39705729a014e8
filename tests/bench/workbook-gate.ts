// Validating a workbook of 5 × 20,000 plain cells, compared with cloning it once, and
// one with many tables and charts, compared with its formulas alone.

import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { largeWorkbook } from "../../src/workbook/testing/sample-workbook";
import { CheckedCells, validateWorkbook } from "../../src/workbook/validate-workbook";
import { milliseconds, printFigure } from "./lib/figures";

const model = largeWorkbook(5, 20_000);
const comparison = milliseconds(structuredClone<WorkbookModel>, () => model);

printFigure("100,000 cells for the first time", {
  time: milliseconds(
    (copy) => validateWorkbook(copy),
    () => structuredClone(model),
  ),
  comparison,
  mark: 1,
});

/** Another number in one cell; everything else is shared. */
function edited({ sheets, ...workbook }: WorkbookModel): WorkbookModel {
  const [first, ...others] = sheets;
  const cells = { ...first!.cells, B7: { value: Math.random() } };
  return { ...workbook, sheets: [{ ...first!, cells }, ...others] };
}

const checked = new CheckedCells();
validateWorkbook(model, checked);
printFigure("the same after one cell changed", {
  time: milliseconds(
    (changed) => validateWorkbook(changed, checked),
    () => edited(model),
  ),
  comparison,
  mark: 0.25,
});

/** 5,000 formulas in 50 columns, and tables and charts that show some of them. */
function analysed(tables: number, charts: number): WorkbookModel {
  const cells: WorkbookModel["sheets"][0]["cells"] = {};
  const columns = Array.from({ length: 50 }, (_, at) => (at < 26 ? "" : "A") + letter(at % 26));
  columns.forEach((column, at) => {
    cells[`${column}1`] = { value: `Heading ${at}`, type: "text" };
    for (let row = 2; row <= 101; row++)
      cells[`${column}${row}`] = { formula: `=ROUND(SUM($A$200:$A$205)*${row}/${at + 1},2)` };
  });
  return {
    kind: "workbook",
    sheets: [
      {
        name: "Analysis",
        cells,
        tables: columns
          .slice(0, tables)
          .map((column, at) => ({ name: `table_${at}`, ref: `${column}1:${column}101` })),
        charts: Array.from({ length: charts }, (_, at) => ({
          type: "bar",
          name: `Chart ${at}`,
          ref: `${columns[at % 40]}1:${columns[(at % 40) + 6]}101`,
        })),
      },
    ],
  };
}

function letter(index: number): string {
  return String.fromCharCode(65 + index);
}

const plain = analysed(0, 0);
const full = analysed(20, 50);
printFigure("20 tables and 50 charts over 5,000 formulas", {
  time: milliseconds(
    (copy) => validateWorkbook(copy),
    () => structuredClone(full),
  ),
  comparison: milliseconds(
    (copy) => validateWorkbook(copy),
    () => structuredClone(plain),
  ),
  mark: 2,
});
