// What a cell shows, for macros. They put it into letters and names of files, compare it, and cut the day
// out of it, so a date reads as in the cell: 05.01.2027 begins with "05" in Germany. It is no text for
// CDate, which takes 5/1/2027 for the first of May in every country: days are calculated with by their Value.
//
// Numbers have the signs that CDbl and Val read in every country. Where people write 1,5, they have none
// between thousands, as 1,250 would be another number to the user and in the cells that get the text.

import {
  type CellDisplayOptions,
  formatCellValue,
} from "../../../workbook/formats/format-cell-value";
import { localSpelling } from "../../../workbook/formats/local-spelling";
import type { CellFormat, CellValue } from "../../../workbook/model/workbook-model";

const spelling = {
  ...localSpelling,
  decimalSign: ".",
  groupSign: localSpelling.decimalSign === "," ? "" : ",",
  hasLakhs: false,
} as const;

export function textForMacros(
  value: CellValue | undefined,
  format: CellFormat | undefined,
  options: CellDisplayOptions,
): string {
  return formatCellValue(value, format, { ...options, spelling });
}
