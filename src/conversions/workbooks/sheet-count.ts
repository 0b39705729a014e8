const mostSheets = 50;

/** A damaged file may seem to hold no worksheet at all. */
export function checkSheetCount(count: number): void {
  if (count < 1) throw new Error("This workbook is damaged. The original file is unchanged.");
  if (count > mostSheets) throw new Error("Use 1–50 worksheets.");
}
