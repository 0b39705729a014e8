// The texts by which charts and summaries name what stands in a range.

import { cellName, dataRange } from "../../formula/cell-address";
import type { FormulaValue } from "../../formula/types";
import { formatCellValue } from "../formats/format-cell-value";
import { isDateNumberFormat, isPercentFormat } from "../formats/number-format";
import type { CellFormat, WorkbookModel } from "../model/workbook-model";

/** The text of a value, whatever its cell looks like. */
export function valueText(value: FormulaValue | undefined): string {
  return String(value ?? "");
}

/** Names the values of a range by their place in it, from 0. */
export function valueNames(model: WorkbookModel, sheetIndex: number, ref: string) {
  const { start } = dataRange(ref);
  const { cells } = model.sheets[sheetIndex]!;
  return (value: FormulaValue | undefined, row: number, column: number): string => {
    const address = cellName(start.row + row, start.col + column);
    return typedText(value, cells[address]?.format, model);
  };
}

/** Dates and rates as their cells show them, because 46357 and 0.19 are not what people have typed. */
export function typedText(
  value: FormulaValue | undefined,
  format: CellFormat | undefined,
  { date1904 = false }: Pick<WorkbookModel, "date1904">,
): string {
  return typeof value === "number" && (isDateNumberFormat(format) || isPercentFormat(format))
    ? formatCellValue(value, format, { date1904 })
    : valueText(value);
}
