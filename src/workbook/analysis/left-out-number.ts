// A number that is typed between a list and its total, or right under the heading of the list, isn't
// in the total: its range ends before.

import { areasRead } from "../../calculation/areas-read";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { entryNames } from "../../core/model/entry-names";
import { cellName, type CellPosition, parseCellRef } from "../../formula/cell-address";
import { isWithin } from "../../formula/cell-area";
import { isSameName } from "../../formula/identifiers";
import type { ReferenceLocation } from "../../formula/types";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";

/** The totals that miss the number in this cell. None where any formula reads it. */
export function totalsWithout(model: WorkbookModel, sheetIndex: number, address: string): string[] {
  const own = model.sheets[sheetIndex]!;
  const cell = parseCellRef(address)!;
  const engine = createWorksheetEngine(model, own.name);
  const areasOf = ({ name, cells }: WorksheetModel, at: string) =>
    areasRead(engine.forSheet(name), at, cells[at]!.formula).filter(({ sheet }) =>
      isSameName(sheet, own.name),
    );
  const totals = entryNames(own.cells).filter((at) => {
    const total = parseCellRef(at)!;
    const isInLine = total.row === cell.row || total.col === cell.col;
    return isInLine && areasOf(own, at).some((area) => endsBefore(own, area, cell, total));
  });
  const isRead = () =>
    model.sheets.some((sheet) =>
      entryNames(sheet.cells).some((at) => areasOf(sheet, at).some((area) => isWithin(area, cell))),
    );
  return totals.length > 0 && !isRead() ? totals : [];
}

/** Down a column or along a row, where the total stands at the end. */
function endsBefore(
  { cells }: WorksheetModel,
  { start, end }: ReferenceLocation,
  cell: CellPosition,
  total: CellPosition,
): boolean {
  const isColumn = total.col === cell.col;
  const [along, line] = isColumn ? (["row", "col"] as const) : (["col", "row"] as const);
  const isList = start[along] < end[along] && end[along] < total[along];
  if (!isList || start[line] > cell[line] || end[line] < cell[line]) return false;
  if (cell[along] > end[along]) return cell[along] < total[along];
  const heading = isColumn ? cellName(cell.row - 1, cell.col) : cellName(cell.row, cell.col - 1);
  return cell[along] === start[along] - 1 && cells[heading]?.type === "text";
}
