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
import { condition } from "../../../../functions/numbers/criterion";
import { namesCells } from "../../../../functions/numbers/number-references";
import { isPattern } from "../../../../functions/text/wildcards";
import { hasContent } from "../../../../workbook/edits/cells/with-cells";
import { areasRead, type FormulaPlace, locationOf, valueOf } from "./formula-place";
import { namedCells } from "./named-cells";

/** A column of cells that a function adds or counts. */
type Total = {
  area: ReferenceLocation;
  /** The worksheet of the area, which may be another one than the formula's. */
  list: FormulaPlace;
  /** Cells, each before the condition that they must meet. */
  conditions: readonly Argument[];
  /** It counts cells, whatever they hold. */
  isCount: boolean;
};

export function leftOutNumbersReason(place: FormulaPlace, tree: Argument): string {
  const totals = [...nodesOf(tree)].flatMap((node) => totalsOf(place, node));
  const found = totals
    .filter((total) => isOfWholeList(place, total))
    .flatMap((total) => {
      const { area, list } = total;
      const isTaken = (row: number) =>
        totals.some(
          (other) => isOn(area.sheet, other.area) && isWithin(other.area, { ...area.start, row }),
        );
      const prefix = list === place ? "" : sheetPrefix(area.sheet);
      return rowsBeside(place, total)
        .filter((row) => !isTaken(row))
        .map((row) => prefix + cellName(row, area.start.col));
    });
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
  if (isCount && !namesWhatItCounts(place, conditions)) return [];
  const cells = isCount ? conditions.slice(0, 1) : conditionsIn ? numbersIn!(node.args) : node.args;
  return (isTotal ? cells : [])
    .filter(namesCells)
    .flatMap((reference) => locationOf(place, reference) ?? [])
    .filter(isColumn)
    .flatMap((area) => {
      const list = listOf(place, area);
      return list ? { area, list, conditions, isCount } : [];
    });
}

/** Any other condition may also hold for a heading right below the list. */
function namesWhatItCounts(place: FormulaPlace, conditions: readonly Argument[]): boolean {
  return conditions.some((argument, at) => {
    if (at % 2 === 0) return false;
    const { sign, wanted } = condition(valueOf(place, argument));
    if (sign === "<>" || wanted === "") return false;
    return typeof wanted !== "string" || (sign === "=" && !isPattern(wanted));
  });
}

function listOf(place: FormulaPlace, area: ReferenceLocation): FormulaPlace | undefined {
  if (isOn(place.sheet.name, area)) return place;
  const sheet = place.model.sheets.find(({ name }) => isOn(name, area));
  return sheet && { ...place, sheet, address: "", engine: place.engine.forSheet(sheet.name) };
}

function isOn(sheet: string, area: ReferenceLocation): boolean {
  return isSameName(area.sheet, sheet);
}

function isColumn({ start, end }: ReferenceLocation): boolean {
  return start.col === end.col && start.row < end.row;
}

/** False for the head of a group right above its range, and for a part of a series. */
function isOfWholeList(place: FormulaPlace, { area, list }: Total): boolean {
  const { row, col } = parseCellRef(place.address)!;
  const { start, end } = area;
  if (list === place && start.col === col) return row < start.row - 1 || row > end.row;
  return ![row - 1, row + 1].some((next) => readsAnotherPart(place, cellName(next, col), area));
}

/** Running totals, moving averages and totals of months each have a range of their own. */
function readsAnotherPart(place: FormulaPlace, address: string, range: ReferenceLocation): boolean {
  const { start, end } = range;
  return areasOn(range.sheet, place, address).some(
    (area) =>
      isPartOfColumn(area, range) && (area.start.row !== start.row || area.end.row !== end.row),
  );
}

function isPartOfColumn(area: ReferenceLocation, { start }: ReferenceLocation): boolean {
  return isColumn(area) && area.start.col === start.col;
}

function rowsBeside(place: FormulaPlace, total: Total): number[] {
  const { start, end } = total.area;
  const above = start.row > 1 ? listedFrom(total, start.row - 1, -1).toReversed() : [];
  const below = listedFrom(total, end.row + 1, 1);
  // Numbers without a heading may be headings themselves, such as years.
  const heading = above.length > 0 && total.list.sheet.cells[cellName(above[0]! - 1, start.col)];
  return [heading && hasContent(heading) ? above : [], below].flatMap((rows) => {
    const found = rowsMeeting(place, total, rows);
    return isUsedElsewhere(place, total, found) ? [] : found;
  });
}

function listedFrom({ area, list, isCount }: Total, row: number, step: 1 | -1): number[] {
  const { col } = area.start;
  const isListed = isCount
    ? listedRows(list, row - step, col)
    : (next: number) => isListedNumber(list, next, col);
  const rows: number[] = [];
  for (let next = row; next >= 0 && isListed(next); next += step) rows.push(next);
  return rows;
}

/** Texts go on into the labels of totals, so a row ends the list if it adds up what is above it. */
function listedRows(list: FormulaPlace, lastRow: number, col: number) {
  const { cells, name } = list.sheet;
  const addsUp = (row: number, col: number) =>
    areasOn(name, list, cellName(row, col)).some(isColumn);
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
function isListedNumber(list: FormulaPlace, row: number, col: number): boolean {
  const address = cellName(row, col);
  const cell = list.sheet.cells[address];
  if (!cell || address === list.address || !hasContent(cell)) return false;
  if (!cell.formula) return cell.type === "number" || typeof cell.value === "number";
  if (typeof list.engine.evaluateForDisplay(cell.formula, address) !== "number") return false;
  const column = { start: { row: 0, col }, end: { row: lastGridRow, col } };
  return !areasOn(list.sheet.name, list, address).some((area) => rangesOverlap(area, column));
}

/** What the formula of a cell reads on a worksheet; nothing for a cell without one. */
function areasOn(sheet: string, place: FormulaPlace, address: string): ReferenceLocation[] {
  const { formula } = place.sheet.cells[address] ?? {};
  if (!formula) return [];
  return areasRead({ ...place, address }, formula).filter((area) => isOn(sheet, area));
}

/**
 * Where another formula of the column takes them without the range, they are no part of it. Nor
 * are they where the totals beside the list are those of its parts, such as quarters.
 */
function isUsedElsewhere(place: FormulaPlace, total: Total, rows: readonly number[]): boolean {
  if (rows.length === 0) return false;
  const { area: range, list } = total;
  const { col } = range.start;
  const { col: totals } = parseCellRef(place.address)!;
  const numbers = { start: { row: rows[0]!, col }, end: { row: rows.at(-1)!, col } };
  const isTaken = (place: FormulaPlace, col: number, takes: (area: ReferenceLocation) => boolean) =>
    entryNames(place.sheet.cells).some((address) => {
      if (address === place.address || parseCellRef(address)!.col !== col) return false;
      const read = areasOn(range.sheet, place, address);
      return read.some(takes) && !read.some((area) => rangesOverlap(area, range));
    });
  const isBeside = list !== place || totals !== col;
  return (
    isTaken(list, col, (area) => rangesOverlap(area, numbers)) ||
    (isBeside && isTaken(place, totals, (area) => isPartOfColumn(area, range)))
  );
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
