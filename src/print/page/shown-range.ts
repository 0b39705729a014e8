// What of a worksheet is printed when nobody chose a range: from A1 to the last row and the
// last column that show something. Merged cells are never cut.

import { dataRange, parseCellRef, type CellRectangle } from "../../formula/cell-address";
import type { WorksheetModel } from "../../workbook/model/workbook-model";
import type { SheetCells } from "./sheet-cells";

/**
 * Whole columns of empty cells often keep a format. Between gridlines they are boxes to fill in;
 * without them, they would only add blank pages or shrink what is fitted to one page.
 */
export function shownRange(
  { cells, merges = [] }: WorksheetModel,
  { printed, hasGridlines }: { printed: SheetCells; hasGridlines: boolean },
): CellRectangle {
  const end = { row: 0, col: 0 };
  for (const address in cells) {
    const { row, col } = parseCellRef(address)!;
    if (row <= end.row && col <= end.col) continue;
    if (!hasGridlines && !printed.isVisible(address)) continue;
    end.row = Math.max(end.row, row);
    end.col = Math.max(end.col, col);
  }

  // From the left, since a merge that is let in can reach into the next one.
  const ranges = merges.map(dataRange).sort((one, other) => one.start.col - other.start.col);
  for (const range of ranges)
    if (range.start.row <= end.row && range.start.col <= end.col)
      end.col = Math.max(end.col, range.end.col);
  return { start: { row: 0, col: 0 }, end };
}
