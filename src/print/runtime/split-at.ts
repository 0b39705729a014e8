// Cuts blocks where a page ends. The parts look like the block that the browser would have cut.

import { fixColumns } from "./long-table";
import { coveredRows, type CoveringCell } from "./merged-cells";
import { placeAtEnd, placeAtTop, withoutSpaceBelow } from "./page-edges";
import type { Place, TablePlace } from "./page-end";
import { splitBefore } from "./split-before";
import { splitText } from "./split-text";

/** Gives the block that begins behind the place. */
export function splitAt(place: Place): HTMLElement {
  if (place.cells) return splitTable(place);
  return place.text ? splitText(place.block, place.text) : place.block;
}

/**
 * What stands before the row becomes a table of its own, with the heading. So each page has it,
 * and merged cells go on with their text.
 */
function splitTable({ block, isCut, cells: places }: TablePlace): HTMLTableElement {
  const table = block.closest("table")!;
  const body = table.tBodies[0]!;
  if (!isCut && block === body.rows[0]) return table;
  fixColumns(table);
  const row = isCut ? restOfRow(block) : block;
  const cells = coveringCells(row).toSorted((a, b) => a.column - b.column);
  row.append(
    ...cells.map((each) =>
      each.cell.parentElement === row ? each.cell : restOfCell(each, places),
    ),
  );
  const before = table.cloneNode() as HTMLTableElement;
  table.style.breakBefore = "auto"; // the page that it began has become that of the part before
  before.append(table.querySelector("colgroup")!.cloneNode(true));
  if (table.tHead) {
    const copy = table.tHead.cloneNode(true) as HTMLElement;
    for (const target of copy.querySelectorAll("[id]")) target.removeAttribute("id");
    before.append(table.tHead);
    body.before(copy);
  }
  const rows = [...body.rows];
  before.createTBody().append(...rows.slice(0, rows.indexOf(row)));
  table.before(before);
  return table;
}

function coveringCells(row: HTMLTableRowElement): CoveringCell[] {
  for (const { row: each, cells } of coveredRows(row.closest("table")!))
    if (each === row) return cells;
  return [];
}

/** Behind it, and covered by all its cells. */
function restOfRow(row: HTMLTableRowElement): HTMLTableRowElement {
  const rest = row.cloneNode() as HTMLTableRowElement;
  for (const { cell } of coveringCells(row)) {
    cell.rowSpan += 1;
    cell.style.borderBottomStyle = "hidden";
  }
  row.after(rest);
  return rest;
}

function restOfCell({ cell, rows }: CoveringCell, places: readonly Place[]): HTMLTableCellElement {
  const rest = cell.cloneNode() as HTMLTableCellElement;
  rest.rowSpan = rows;
  rest.style.borderBottomStyle = ""; // only the part before has none
  cell.rowSpan -= rows;
  const place = places.find(({ block }) => cell.contains(block));
  if (place) {
    cell.parentElement!.style.breakInside = "auto"; // else it could become whole again elsewhere
    const first = splitBefore(splitAt(place), cell);
    placeAtTop(first);
    const blocks = [...cell.children];
    rest.append(...blocks.slice(blocks.indexOf(first)));
  }
  placeAtEnd(cell);
  withoutSpaceBelow(rest);
  return rest;
}
