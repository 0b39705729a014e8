import { formatCellValue } from "../../../workbook/formats/format-cell-value";
import { americanSpelling } from "../../../workbook/formats/local-spelling";
import { formatFromCode } from "../../../workbook/formats/number-format";
import type { GridCell } from "../grid-workbook";

/** What the grid shows of a cell. */
export function shownText({ type, value, formatCode }: GridCell): string {
  if (type === "text") return value;
  const format = formatCode ? formatFromCode(formatCode) : undefined;
  return formatCellValue(value, format, { spelling: americanSpelling });
}
