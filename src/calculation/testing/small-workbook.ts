// Workbooks written as a person would type them, for tests of formulas.

import type { FormulaValue } from "../../formula/types";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../workbook/model/workbook-model";
import { createWorksheetEngine } from "../worksheet-engine";

/** A text that begins with "=" is a formula. A record is the cell as it is stored. */
export type TypedCells = Record<string, string | number | boolean | WorksheetCell>;

export function smallWorkbook(
  sheets: Record<string, TypedCells>,
  rest: Partial<WorkbookModel> = {},
): WorkbookModel {
  return { kind: "workbook", sheets: Object.entries(sheets).map(worksheet), ...rest };
}

function worksheet([name, typed]: [string, TypedCells]): WorksheetModel {
  const cells = Object.entries(typed).map(([address, cell]) => [address, storedCell(cell)]);
  return { name, cells: Object.fromEntries(cells) as WorksheetModel["cells"] };
}

function storedCell(typed: TypedCells[string]): WorksheetCell {
  if (typeof typed === "object") return typed;
  const type = typeof typed === "string" ? "text" : (typeof typed as "number" | "boolean");
  return typeof typed === "string" && typed.startsWith("=")
    ? { formula: typed }
    : { value: typed, type };
}

/** The value of a formula in the cell Z99 of the first worksheet. */
export function calculated(
  formula: string,
  sheets: Record<string, TypedCells> = { Sheet1: {} },
  rest: Partial<WorkbookModel> = {},
): FormulaValue {
  const model = smallWorkbook(sheets, rest);
  return createWorksheetEngine(model, model.sheets[0]!.name).evaluate(formula, "Z99");
}
