// The text that a cell shows, on the screen, in print and to macros.

import type { CellFormat, CellType, CellValue } from "../model/workbook-model";
import { formatExcelCode } from "./format-excel-code";
import { localSpelling, type Spelling } from "./local-spelling";
import { numberFormatCode } from "./number-format";
import type { FormatOptions } from "./number-formatter";

/** `type` is the stored type of a plain cell. A formula's result needs none. */
type CellDisplayOptions = FormatOptions & { type?: CellType };

/** The number, date or time that a cell shows, if it is none of the texts. */
export function numberIn(value: CellValue, type?: CellType): number | undefined {
  const isStored = type === "number" && value !== "";
  const number = typeof value === "number" || isStored ? Number(value) : NaN;
  return Number.isFinite(number) ? number : undefined;
}

/** Never fails: what can't be shown with its format is "#VALUE!". */
export function formatCellValue(
  value: CellValue | null | undefined,
  format?: CellFormat,
  { date1904 = false, type, spelling = localSpelling }: CellDisplayOptions = {},
): string {
  if (value === undefined || value === null || value === "") return "";
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE"; // as formulas know it
  if (typeof value === "string" && type !== "number") return value;

  const number = Number(value);
  if (!Number.isFinite(number)) return String(value);
  try {
    return formatExcelCode(shownCode(format, spelling), number, { date1904, spelling });
  } catch {
    return "#VALUE!";
  }
}

/** The usual date is that of each country, as in every other program. */
export function shownCode(
  format: CellFormat | undefined,
  { shortDateCode }: Spelling = localSpelling,
): string {
  if (format?.numberFormat === "date") return shortDateCode;
  if (format?.numberFormat === "datetime") return `${shortDateCode} h:mm`;
  return numberFormatCode(format);
}
