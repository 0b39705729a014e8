// How far the grid scrolls to show a cell.

import type { CellPosition } from "../../../../../formula/cell-address";
import { headings, sheetHeight } from "./headings";
import { sizeOf, startOf, totalSize } from "./lines";
import type { SheetSizes } from "./sheet-sizes";
import type { View } from "./sheet-window";

/** The nearest view that shows the cell, with some room around it. A frozen row covers cells. */
export function viewOfCell<Seen extends View>(
  view: Seen,
  { row, col }: CellPosition,
  { rows, columns }: SheetSizes,
  isTopFrozen: boolean,
): Seen {
  const covered = isTopFrozen && row > 0 ? sizeOf(rows, 0) : 0;
  const top = startOf(rows, row) - covered;
  const left = startOf(columns, col);
  const below = Math.max(90, sizeOf(rows, row) + headings.height) + covered;
  const right = Math.max(150, sizeOf(columns, col) + headings.width);
  const isRowInView = top >= view.top && top <= view.top + view.height - below;
  const isColumnInView = left >= view.left && left <= view.left + view.width - right;
  return {
    ...view,
    ...(!isRowInView && {
      top: within(top - 60, sheetHeight(rows) - view.height),
    }),
    ...(!isColumnInView && {
      left: within(left - 50, headings.width + totalSize(columns) - view.width),
    }),
  };
}

const within = (offset: number, most: number) => Math.max(0, Math.min(offset, most));
