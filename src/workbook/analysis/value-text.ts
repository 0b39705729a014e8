// The texts by which charts and summaries name what stands in a range.

import { cellName, dataRange } from "../../formula/cell-address";
import type { FormulaValue } from "../../formula/types";
import { formatCellValue } from "../formats/format-cell-value";
import { isDateNumberFormat } from "../formats/number-format";
import { ResultFormats } from "../look/result-formats";
import type { WorkbookModel } from "../model/workbook-model";

/** The text of a value, whatever its cell looks like. */
export function valueText(value: FormulaValue | undefined): string {
  return String(value ?? "");
}

/**
 * Names the values of a range by their place in it, from 0. A date is named as its cell
 * shows it, because its number would tell nobody anything.
 */
export function valueNames(model: WorkbookModel, sheetIndex: number, ref: string) {
  const { start } = dataRange(ref);
  const sheet = model.sheets[sheetIndex]!;
  const formats = new ResultFormats(model);
  return (value: FormulaValue | undefined, row: number, column: number): string => {
    if (typeof value !== "number") return valueText(value);
    const address = cellName(start.row + row, start.col + column);
    const format = formats.formatOf(sheet, address, value);
    return isDateNumberFormat(format)
      ? formatCellValue(value, format, { date1904: model.date1904 === true })
      : valueText(value);
  };
}
