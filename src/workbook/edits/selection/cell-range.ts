// Reads what is selected in the grid: one cell, or two opposite corners in any order.

import { addresses, rangeCells } from "../../../formula/cell-area";
import {
  type CellRectangle,
  cellName,
  isOnGrid,
  parseCellRef,
  rectangleBetween,
} from "../../../formula/cell-address";

const mostListed = 100_000;

export type SelectedRange = CellRectangle & {
  readonly count: number; // of its cells
  /** Every address, row by row from the top left. Refuses to list more than 100,000. */
  readonly ids: string[];
};

/** Takes small letters. Any rectangle on the sheet will do: only `ids` lists its cells. */
export function cellRange(text: string): SelectedRange {
  const corners = text.split(":").map(cellAt);
  const one = corners[0];
  const other = corners[corners.length - 1];
  if (!one || !other || corners.length > 2)
    throw new Error("Use one cell or a range, such as A1 or A1:B20.");
  const range = rectangleBetween(one, other);
  const count = rangeCells(range);
  return {
    ...range,
    count,
    get ids() {
      if (count > mostListed) throw new Error("Select up to 100,000 cells for this.");
      return [...addresses(range)];
    },
  };
}

function cellAt(address: string) {
  const cell = parseCellRef(address);
  return cell && isOnGrid(cell) && cellName(cell.row, cell.col) === address.toUpperCase()
    ? cell
    : undefined;
}
