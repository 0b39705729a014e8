// Workbooks for tests of fills, written as people type them, and what a fill made of them.

import { cellName, dataRange } from "../../../formula/cell-address";
import type { CellValue, WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { frozen } from "../../testing/frozen";
import { validateWorkbook } from "../../validate-workbook";

export type Contents = Record<string, CellValue | WorksheetCell>;

/** Frozen, so that a fill can't change it unseen. */
export function typedWorkbook(contents: Contents, date1904 = false): WorkbookModel {
  const cells = Object.entries(contents).map(([address, typed]) => [address, typedCell(typed)]);
  const sheets = [
    { name: "Sheet1", cells: Object.fromEntries(cells) },
    { name: "Sheet2", cells: {} },
  ];
  return frozen({ kind: "workbook", sheets, ...(date1904 && { date1904 }) });
}

function typedCell(typed: CellValue | WorksheetCell): WorksheetCell {
  if (typeof typed === "object") return typed;
  if (typeof typed !== "string") return { value: typed };
  return typed.startsWith("=") ? { formula: typed } : { value: typed, type: "text" };
}

/** The formulas and values of a range of the first worksheet, null for blank cells. */
export function contentsOf(model: WorkbookModel, ref: string): (CellValue | null)[] {
  validateWorkbook(model);
  const { start, end } = dataRange(ref);
  const contents: (CellValue | null)[] = [];
  for (let row = start.row; row <= end.row; row++)
    for (let col = start.col; col <= end.col; col++) {
      const cell: WorksheetCell | undefined = model.sheets[0].cells[cellName(row, col)];
      contents.push(cell?.formula ?? cell?.value ?? null);
    }
  return contents;
}

/** The number of a date such as "2024-01-31", with or without a time. */
export function dateNumber(date: string): number {
  return Date.parse(date.includes("T") ? `${date}Z` : date) / 86_400_000 + 25_569;
}
