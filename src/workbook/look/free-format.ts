// Whether a number may show as plain as there is room for, since nobody has chosen how it shows. A
// formula that takes the format of an amount would else be "####" where the plain result has room.

import {
  isDateNumberFormat,
  isGeneral,
  isPercentFormat,
  type NumberFormatFields,
} from "../formats/number-format";
import type { WorksheetCell } from "../model/workbook-model";

/** `shown` is the format by which the cell shows its number. */
export function isFreeFormat(cell: WorksheetCell = {}, shown?: NumberFormatFields): boolean {
  if (isGeneral(shown)) return true;
  const isTaken = Boolean(cell.formula) && !cell.format?.numberFormat;
  return isTaken && !isDateNumberFormat(shown) && !isPercentFormat(shown);
}
