// How far a worksheet reaches, from A1.

import { parseCellRef, type CellRectangle } from "../../../formula/cell-address";

/** An empty worksheet reaches to A1. */
export function usedRange(addresses: Iterable<string>): CellRectangle {
  const end = { row: 0, col: 0 };
  for (const address of addresses) {
    const { row, col } = parseCellRef(address)!;
    end.row = Math.max(end.row, row);
    end.col = Math.max(end.col, col);
  }
  return { start: { row: 0, col: 0 }, end };
}
