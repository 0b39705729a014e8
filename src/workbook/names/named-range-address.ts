// The cells that a name may stand for: one rectangle of a bounded size.

import { rangeCells } from "../../formula/cell-area";
import { dataRange } from "../../formula/cell-address";

const mostCells = 100_000;
const cell = String.raw`\$?[A-Z]{1,3}\$?[1-9][0-9]{0,6}`;
const cellOrRange = new RegExp(`^${cell}(?::${cell})?$`, "i");

/** Calculations tell a range that is too large from one that is wrong by this code. */
export const rangeSizeLimit = "WORKBOOK_RANGE_SIZE_LIMIT";

/** Gives the address as names keep it: upper-case and without "$". */
export function namedRangeAddress(text: unknown): string {
  if (typeof text !== "string" || !cellOrRange.test(text))
    throw new Error("Use a cell or rectangular range, such as A1 or A1:B20.");
  const address = text.replaceAll("$", "").toUpperCase();
  if (rangeCells(dataRange(address)) > mostCells)
    throw Object.assign(new Error("A named range can contain up to 100,000 cells."), {
      code: rangeSizeLimit,
    });
  return address;
}
