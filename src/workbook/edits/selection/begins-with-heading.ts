// Whether the first row of a selected list is its heading. Where the cells don't tell, it is one.

import { holdsNumber } from "../../../calculation/cell-content";
import type { CellRectangle } from "../../../formula/cell-address";
import { columnNames } from "../../../formula/cell-area";
import { isDateNumberFormat } from "../../formats/number-format";
import type { WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { hasContent } from "../cells/with-cells";

export function beginsWithHeading(
  { cells }: WorksheetModel,
  { start, end }: CellRectangle,
): boolean {
  if (start.row === end.row) return true;
  const columns = columnNames(start.col, end.col);
  const [above = [], first = [], second = []] = [0, 1, 2].map((down) =>
    columns.map((column) => cells[column + (start.row + down)]),
  );
  if (first[0]?.format?.bold && !second[0]?.format?.bold) return true;
  if (above.every(hasContent) || isEntry(first[0], true)) return false;
  return isNumbered(first) || !first.some((cell) => isEntry(cell, false));
}

/** Above the names on the left stands a text, and above each day or week its number. */
function isNumbered(cells: readonly (WorksheetCell | undefined)[]): boolean {
  const numbers = cells.flatMap((cell) => (isEntry(cell, false) ? Number(cell!.value) : []));
  return numbers.length > 2 && numbers.every((number, at) => number === numbers[0]! + at);
}

/** Years and days stand above many columns, though not above the names on the left. */
function isEntry(cell: WorksheetCell | undefined, isOnLeft: boolean): boolean {
  if (!cell || cell.formula || !holdsNumber(cell)) return false;
  const isYear = /^(19|20)\d\d$/.test(String(cell.value));
  return isOnLeft || !(isYear || isDateNumberFormat(cell.format));
}
