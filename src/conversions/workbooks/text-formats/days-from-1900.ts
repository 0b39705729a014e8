// The small table formats can't say from which year their days count, or other programs don't
// listen. So days that count from 1904 are counted anew, and stay the same days.

import { shift1904 } from "../../../functions/dates/date-serials";
import { isDayCode } from "../../../workbook/formats/date-code";
import type { GridCell, GridSheet } from "../grid-workbook";

/** A worksheet whose dates count from 1904, as it is with those from 1900. */
export function countedFrom1900(sheet: GridSheet): GridSheet {
  const cells = [...sheet.cells].map(([address, cell]) => [address, counted(cell)] as const);
  return { ...sheet, cells: new Map(cells) };
}

function counted(cell: GridCell): GridCell {
  const isDay = cell.type === "number" && cell.formatCode && isDayCode(cell.formatCode);
  return isDay ? { ...cell, value: cell.value + shift1904 } : cell;
}
