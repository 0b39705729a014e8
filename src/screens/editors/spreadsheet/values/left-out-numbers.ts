// Rows right above or below the range of a total, which it leaves out: a row was inserted behind
// the last one, or moved to the edge of the list. The columns beside a range are no part of a
// list, since each may mean something else.

import { lastGridRow } from "../../../../core/model/cell-address";
import { entryNames } from "../../../../core/model/entry-names";
import { cellName, parseCellRef } from "../../../../formula/cell-address";
import { isWithin, rangesOverlap } from "../../../../formula/cell-area";
import { formulaExpressionText } from "../../../../formula/formula-text";
import { isSameName } from "../../../../formula/identifiers";
import { nodesOf } from "../../../../formula/tree-nodes";
import type { Argument, ReferenceLocation } from "../../../../formula/types";
import { worksheetFunctions } from "../../../../functions/families";
import { sheetPrefix } from "../../../../functions/lookup/address-function";
import { aggregates } from "../../../../functions/numbers/aggregate-functions";
import { namesCells } from "../../../../functions/numbers/number-references";
import { hasContent } from "../../../../workbook/edits/cells/with-cells";
import { areasRead, type FormulaPlace, locationOf } from "./formula-place";
import { namedCells } from "./named-cells";

/** A column of cells that a function adds or counts. */
type Total = {
  area: ReferenceLocation;
  /** Cells, each before the condition that they must meet. */
  conditions: readonly Argument[];
  /** It counts cells, whatever they hold. */
  isCount: boolean;
};

export function leftOutNumbersReason(place: FormulaPlace, tree: Argument): string {
  const totals = [...nodesOf(tree)].flatMap((node) => totalsOf(place, node));
  const found = totals
    .filter(({ area }) => isOfWholeList(place, area))
    .flatMap((total) => rowsBeside(place, total).map((row) => ({ row, col: total.area.start.col })))
    .filter((cell) => !totals.some(({ area }) => isWithin(area, cell)))
    .map(({ row, col }) => cellName(row, col));
  const cells = [...new Set(found)];
  return cells.length > 0
    ? `This formula leaves out ${namedCells(cells)}, right beside its range.`
    : "";
}

function totalsOf(place: FormulaPlace, node: Argument): Total[] {
  if (node.kind !== "call") return [];
  const { numbersIn, conditionsIn } = worksheetFunctions.get(node.name) ?? {};
  const conditions = conditionsIn?.(node.args) ?? [];
  const isTotal = conditionsIn || aggregates.has(node.name) || node.name === "SUBTOTAL";
  const isCount = conditionsIn !== undefined && !numbersIn;
  const cells = isCount ? conditions.slice(0, 1) : conditionsIn ? numbersIn!(node.args) : node.args;
  return (isTotal ? cells : [])
    .filter(namesCells)
    .flatMap((reference) => locationOf(place, reference) ?? [])
    .filter((area) => isHere(place, area) && isColumn(area))
    .map((area) => ({ area, conditions, isCount }));
}

function isHere({ sheet }: FormulaPlace, area: ReferenceLocation): boolean {
  return isSameName(area.sheet, sheet.name);
}

function isColumn({ start, end }: ReferenceLocation): boolean {
  return start.col === end.col && start.row < end.row;
}

/** False for the head of a group right above its range, and for a part of a series. */
function isOfWholeList(place: FormulaPlace, area: ReferenceLocation): boolean {
  const { row, col } = parseCellRef(place.address)!;
  const { start, end } = area;
  if (start.col === col) return row < start.row - 1 || row > end.row;
  return ![row - 1, row + 1].some((next) => readsAnotherPart(place, cellName(next, col), area));
}

/** Running totals, moving averages and totals of months each have a range of their own. */
function readsAnotherPart(place: FormulaPlace, address: string, { start, end }: ReferenceLocation) {
  const { formula } = place.sheet.cells[address] ?? {};
  if (!formula) return false;
  return areasHere(place, address, formula).some(
    (area) =>
      isColumn(area) &&
      area.start.col === start.col &&
      (area.start.row !== start.row || area.end.row !== end.row),
  );
}

function rowsBeside(place: FormulaPlace, total: Total): number[] {
  const { start, end } = total.area;
  const above = start.row > 1 ? listedFrom(place, total, start.row - 1, -1).toReversed() : [];
  const below = listedFrom(place, total, end.row + 1, 1);
  // Numbers without a heading may be headings themselves, such as years.
  const heading = above.length > 0 && place.sheet.cells[cellName(above[0]! - 1, start.col)];
  return [heading && hasContent(heading) ? above : [], below].flatMap((rows) =>
    isUsedElsewhere(place, total.area, rows) ? [] : rowsMeeting(place, total, rows),
  );
}

function listedFrom(place: FormulaPlace, total: Total, row: number, step: 1 | -1): number[] {
  const { col } = total.area.start;
  const isListed = total.isCount
    ? listedRows(place, row - step, col)
    : (next: number) => isListedNumber(place, next, col);
  const rows: number[] = [];
  for (let next = row; next >= 0 && isListed(next); next += step) rows.push(next);
  return rows;
}

/** Texts go on into the labels of totals, so a row ends the list if it adds up what is above it. */
function listedRows(place: FormulaPlace, lastRow: number, col: number) {
  const { cells } = place.sheet;
  const addsUp = (row: number, col: number) => {
    const address = cellName(row, col);
    const { formula } = cells[address] ?? {};
    return formula && areasHere(place, address, formula).some(isColumn);
  };
  let columns: number[] | undefined; // of the list, which a long one takes a while to find
  const listColumns = () =>
    entryNames(cells)
      .map((address) => parseCellRef(address)!)
      .flatMap(({ row, col }) => (row === lastRow && !addsUp(row, col) ? col : []));
  return (row: number) => {
    const cell = cells[cellName(row, col)];
    if (!cell || !hasContent(cell)) return false;
    return !(columns ??= listColumns()).some((column) => addsUp(row, column));
  };
}

/** A number of the list, and no total or balance, which builds on the column itself. */
function isListedNumber(place: FormulaPlace, row: number, col: number): boolean {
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

/**
 * Where another formula of the column takes them without the range, they are no part of it. Nor
 * are they where the totals beside the list are those of its parts, such as quarters.
 */
function isUsedElsewhere(
  place: FormulaPlace,
  range: ReferenceLocation,
  rows: readonly number[],
): boolean {
  if (rows.length === 0) return false;
  const { cells } = place.sheet;
  const { col } = range.start;
  const { col: totals } = parseCellRef(place.address)!;
  const numbers = { start: { row: rows[0]!, col }, end: { row: rows.at(-1)!, col } };
  return entryNames(cells).some((address) => {
    const { formula } = cells[address]!;
    const column = parseCellRef(address)!.col;
    if (!formula || address === place.address || ![col, totals].includes(column)) return false;
    const read = areasHere(place, address, formula);
    const takes = (area: ReferenceLocation) =>
      column === col
        ? rangesOverlap(area, numbers)
        : isColumn(area) && area.start.col === range.start.col;
    return read.some(takes) && !read.some((area) => rangesOverlap(area, range));
  });
}

/** All of them for a total without conditions. */
function rowsMeeting(place: FormulaPlace, total: Total, rows: number[]): number[] {
  if (total.conditions.length === 0 || rows.length === 0) return rows;
  const count = countBeside(place, total, rows[0]!, rows.at(-1)!);
  if (rows.length === 1) return count === 1 ? rows : [];
  if (typeof count !== "number" || count === 0) return [];
  const half = rows.length >> 1;
  return [rows.slice(0, half), rows.slice(half)].flatMap((part) => rowsMeeting(place, total, part));
}

/** How many rows from the first to the last one meet the conditions of the total. */
function countBeside(place: FormulaPlace, total: Total, first: number, last: number) {
  const { area, conditions } = total;
  const tests = conditions.map((argument, at) =>
    at % 2 === 0
      ? besideOf(place, argument, first - area.start.row, last - area.start.row)
      : formulaExpressionText(argument),
  );
  return place.engine.evaluateForDisplay(`=COUNTIFS(${tests.join(",")})`, place.address);
}

/** The cells of a condition in rows that are so far below the first one of its range. */
function besideOf(place: FormulaPlace, reference: Argument, first: number, last: number): string {
  const location = locationOf(place, reference);
  if (!location) return "#REF!";
  const { sheet, start } = location;
  const [from, to] = [first, last].map((down) => cellName(start.row + down, start.col));
  return `${sheetPrefix(sheet)}${from}:${to}`;
}
