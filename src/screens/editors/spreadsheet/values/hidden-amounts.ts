// Rows that a filter hides only because their amount, time or date is text. Its limits are for
// numbers, as those of formulas are.

import { cellName } from "../../../../formula/cell-address";
import { possibleNumbers, writtenValue } from "../../../../functions/text/written-values";
import { type CellReader, filteredRows, rowPassesFilter } from "../../../../workbook/rules/filter";
import { textsReason } from "./named-cells";
import type { SheetValues } from "./sheet-values";

/** One sentence; the empty text where no such row is hidden. */
export function hiddenAmountsReason({ model, sheet, value }: SheetValues): string {
  const written = (address: string) => {
    const text = value(address);
    return typeof text === "string" ? writtenValue(text) : undefined;
  };
  const readings = [0, 1].map((reading): CellReader => (address) => {
    const amount = written(address);
    return amount ? possibleNumbers(amount, model.date1904 === true)[reading] : value(address);
  });
  const columns = sheet.autoFilter?.columns ?? [];
  const cells = [...filteredRows(sheet, value)]
    .filter((row) => readings.some((read) => rowPassesFilter(sheet, row, read)))
    .flatMap((row) => columns.map(({ column }) => cellName(row, column)).filter(written));
  return textsReason(cells, (them) => `this filter leaves ${them} out`);
}
