import { formatCellValue } from "../../../workbook/formats/format-cell-value";
import { formatFromCode } from "../../../workbook/formats/number-format";
import type { GridCell } from "../grid-workbook";

/** What the grid shows of a cell, in the user's country. */
export function shownText({ type, value, formatCode }: GridCell): string {
  if (type === "text") return value;
  return formatCellValue(value, formatCode ? formatFromCode(formatCode) : undefined);
}
