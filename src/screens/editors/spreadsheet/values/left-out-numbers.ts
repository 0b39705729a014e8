// A total stands below its range, or right of it. A number between the two isn't in it, such as one in
// a row that was inserted there, or filled in later. The list goes on to the next total or balance.

import { holdsNumber } from "../../../../calculation/cell-content";
import { entryNames } from "../../../../core/model/entry-names";
import { cellName, type CellPosition, parseCellRef } from "../../../../formula/cell-address";
import { isSameName } from "../../../../formula/identifiers";
import { nodesOf } from "../../../../formula/tree-nodes";
import type { Argument, ReferenceLocation } from "../../../../formula/types";
import { aggregates } from "../../../../functions/numbers/aggregate-functions";
import { areasRead, type FormulaPlace, readableTree } from "./formula-place";

/** From a range to its total: along its cells, which all have one column or one row in common. */
type Way = { along: "row" | "col"; line: "col" | "row" };

const ways: readonly Way[] = [
  { along: "row", line: "col" },
  { along: "col", line: "row" },
];

/** The cells that the formula at this place leaves out. */
export function leftOutNumbers(place: FormulaPlace, tree: Argument): string[] {
  const total = parseCellRef(place.address)!;
  return ways.flatMap((way) => {
    const between: string[] = [];
    const { along } = way;
    for (let at = endOfRange(place, tree, way) + 1; at < total[along]; at++) {
      const cell = { ...total, [along]: at };
      const address = cellName(cell.row, cell.col);
      if (readsItsLine({ ...place, address }, cell, way)) break;
      if (isNumber(place, address)) between.push(address);
    }
    return between;
  });
}

/** The totals that leave out the cell at this place. */
export function totalsWithout(place: FormulaPlace): string[] {
  const { cells } = place.sheet;
  const [, column, row] = /^(\D+)(\d+)$/.exec(place.address)!;
  return entryNames(cells).filter((address) => {
    if (!address.startsWith(column!) && !address.endsWith(row!)) return false;
    const tree = totalIn(cells[address]?.formula);
    return tree && leftOutNumbers({ ...place, address }, tree).includes(place.address);
  });
}

const totalNames = [...aggregates.keys(), "SUBTOTAL"];
const totalCall = new RegExp(`\\b(${totalNames.join("|")})\\(`, "i");

function totalIn(formula = ""): Argument | undefined {
  return totalCall.test(formula) ? readableTree(formula) : undefined;
}

/** The last cell that the formula reads on the way. Infinity where it adds up no range there. */
function endOfRange(place: FormulaPlace, tree: Argument, { along, line }: Way): number {
  const total = parseCellRef(place.address)!;
  const isBefore = (area: ReferenceLocation) =>
    isOn(place, area, total, line) && area.end[along] < total[along];
  const isRange = (area: ReferenceLocation) =>
    isBefore(area) && area.start[line] === area.end[line] && area.start[along] < area.end[along];
  const ranges = [...nodesOf(tree)]
    .filter((node) => node.kind === "call" && totalNames.includes(node.name))
    .flatMap((node) => areasRead(place, node));
  if (!ranges.some(isRange)) return Infinity;
  return Math.max(
    ...areasRead(place, tree)
      .filter(isBefore)
      .map(({ end }) => end[along]),
  );
}

function isOn(
  { sheet }: FormulaPlace,
  { start, end, sheet: name }: ReferenceLocation,
  cell: CellPosition,
  line: Way["line"],
): boolean {
  return isSameName(name, sheet.name) && start[line] <= cell[line] && end[line] >= cell[line];
}

/** As totals and balances do. */
function readsItsLine(place: FormulaPlace, cell: CellPosition, { line }: Way): boolean {
  const { formula } = place.sheet.cells[place.address] ?? {};
  const tree = formula && readableTree(formula);
  return !!tree && areasRead(place, tree).some((area) => isOn(place, area, cell, line));
}

function isNumber({ sheet, engine }: FormulaPlace, address: string): boolean {
  const cell = sheet.cells[address] ?? {};
  return cell.formula
    ? typeof engine.evaluateForDisplay(cell.formula, address) === "number"
    : holdsNumber(cell);
}
