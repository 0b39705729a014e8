// The small table formats can't say from which year their days count, or other programs don't
// listen. So days that count from 1904 are counted anew, and stay the same days.

import { isElapsedCode } from "../../../workbook/formats/date-code";
import { formatFromCode, isDateNumberFormat } from "../../../workbook/formats/number-format";
import { shift1904 } from "../cells/date-number";
import type { GridCell, GridSheet } from "../grid-workbook";
import { withoutTexts } from "./without-texts";

/** A worksheet whose dates count from 1904, as it is with those from 1900. */
export function countedFrom1900(sheet: GridSheet): GridSheet {
  const cells = [...sheet.cells].map(([address, cell]) => [address, counted(cell)] as const);
  return { ...sheet, cells: new Map(cells) };
}

function counted(cell: GridCell): GridCell {
  const isDay = cell.type === "number" && cell.formatCode && showsDay(cell.formatCode);
  return isDay ? { ...cell, value: cell.value + shift1904 } : cell;
}

/** Not a time of day or a span of time: they are the same from any year. */
export function showsDay(code: string): boolean {
  if (!isDateNumberFormat(formatFromCode(code)) || isElapsedCode(code)) return false;
  const letters = withoutTexts(code);
  return /[yd]/i.test(letters) || !/[hs]/i.test(letters);
}
