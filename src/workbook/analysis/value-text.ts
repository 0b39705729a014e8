// The texts by which charts and summaries name what stands in a range.

import { cellName, dataRange } from "../../formula/cell-address";
import type { FormulaValue } from "../../formula/types";
import { formatCellValue } from "../formats/format-cell-value";
import { isDateNumberFormat, isPercentFormat } from "../formats/number-format";
import { ResultFormats } from "../look/result-formats";
import type { WorkbookModel } from "../model/workbook-model";

/** The text of a value, whatever its cell looks like. */
export function valueText(value: FormulaValue | undefined): string {
  return String(value ?? "");
}

/**
 * Names the values of a range by their place in it, from 0. Dates, rates and TRUE are named as
 * their cells show them, because 46357, 0.19 and true are not what people have typed.
 */
export function valueNames(model: WorkbookModel, sheetIndex: number, ref: string) {
  const { start } = dataRange(ref);
  const sheet = model.sheets[sheetIndex]!;
  const formats = new ResultFormats(model);
  return (value: FormulaValue | undefined, row: number, column: number): string => {
    if (typeof value === "boolean") return formatCellValue(value);
    if (typeof value !== "number") return valueText(value);
    const address = cellName(start.row + row, start.col + column);
    const format = formats.formatOf(sheet, address, value);
    return isDateNumberFormat(format) || isPercentFormat(format)
      ? formatCellValue(value, format, { date1904: model.date1904 === true })
      : valueText(value);
  };
}
