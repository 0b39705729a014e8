// Numbers right above or below the range of a total, which it leaves out: a row was inserted
// behind the last one, or moved to the edge of the list. The columns beside a range are no part
// of a list, since each may mean something else.

import { lastGridRow } from "../../../../core/model/cell-address";
import { entryNames } from "../../../../core/model/entry-names";
import { cellName, parseCellRef } from "../../../../formula/cell-address";
import { isWithin, rangesOverlap } from "../../../../formula/cell-area";
import { isSameName } from "../../../../formula/identifiers";
import { nodesOf } from "../../../../formula/tree-nodes";
import type { Argument, ReferenceLocation } from "../../../../formula/types";
import { aggregates } from "../../../../functions/numbers/aggregate-functions";
import { namesCells } from "../../../../functions/numbers/number-references";
import { hasContent } from "../../../../workbook/edits/cells/with-cells";
import { areasRead, type FormulaPlace, locationOf, named } from "./formula-place";

export function leftOutNumbersReason(place: FormulaPlace, tree: Argument): string {
  const { row, col } = parseCellRef(place.address)!;
  const areas = [...nodesOf(tree)]
    .flatMap((node) => (node.kind === "call" && isTotal(node.name) ? node.args : []))
    .filter(namesCells)
    .flatMap((range) => locationOf(place, range) ?? [])
    .filter((area) => isHere(place, area));
  const found = areas
    .filter(({ start, end }) => {
      const isColumn = start.col === end.col && start.row < end.row;
      // Elsewhere stand running totals, and right above the range the head of a group.
      return isColumn && start.col === col && (row < start.row - 1 || row > end.row);
    })
    .flatMap((area) => rowsBeside(place, area))
    .filter((row) => !areas.some((area) => isWithin(area, { row, col })))
    .map((row) => cellName(row, col));
  return found.length > 0 ? `This formula leaves out ${named(found)}, right beside its range.` : "";
}

function isTotal(name: string): boolean {
  return aggregates.has(name) || name === "SUBTOTAL";
}

function isHere({ sheet }: FormulaPlace, area: ReferenceLocation): boolean {
  return isSameName(area.sheet, sheet.name);
}

function rowsBeside(place: FormulaPlace, area: ReferenceLocation): number[] {
  const { start, end } = area;
  const above = numbersFrom(place, start.col, start.row - 1, -1).toReversed();
  const below = numbersFrom(place, start.col, end.row + 1, 1);
  // Numbers without a heading may be headings themselves, such as years.
  const heading = above.length > 0 && place.sheet.cells[cellName(above[0]! - 1, start.col)];
  return [heading && hasContent(heading) ? above : [], below].flatMap((rows) =>
    isUsedElsewhere(place, area, rows) ? [] : rows,
  );
}

function numbersFrom(place: FormulaPlace, col: number, row: number, step: 1 | -1): number[] {
  const rows: number[] = [];
  for (let next = row; next >= 0 && isListed(place, next, col); next += step) rows.push(next);
  return rows;
}

/** A number of the list, and no total or balance, which builds on the column itself. */
function isListed(place: FormulaPlace, row: number, col: number): boolean {
  const address = cellName(row, col);
  const cell = place.sheet.cells[address];
  if (!cell || address === place.address || !hasContent(cell)) return false;
  if (!cell.formula) return cell.type === "number" || typeof cell.value === "number";
  if (typeof place.engine.evaluateForDisplay(cell.formula, address) !== "number") return false;
  const column = { start: { row: 0, col }, end: { row: lastGridRow, col } };
  return !areasHere(place, address, cell.formula).some((area) => rangesOverlap(area, column));
}

function areasHere(place: FormulaPlace, address: string, formula: string): ReferenceLocation[] {
  return areasRead({ ...place, address }, formula).filter((area) => isHere(place, area));
}

/** Where another formula of the column takes them without the range, they are no part of it. */
function isUsedElsewhere(
  place: FormulaPlace,
  range: ReferenceLocation,
  rows: readonly number[],
): boolean {
  if (rows.length === 0) return false;
  const { cells } = place.sheet;
  const { col } = range.start;
  const numbers = { start: { row: rows[0]!, col }, end: { row: rows.at(-1)!, col } };
  return entryNames(cells).some((address) => {
    const { formula } = cells[address]!;
    if (!formula || address === place.address || parseCellRef(address)!.col !== col) return false;
    const read = areasHere(place, address, formula);
    return (
      read.some((area) => rangesOverlap(area, numbers)) &&
      !read.some((area) => rangesOverlap(area, range))
    );
  });
}
