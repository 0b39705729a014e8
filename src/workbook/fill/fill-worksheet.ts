// Fill Down, Up, Right and Left: copies the first line of a range, as seen in the
// direction of the fill, over the rest of it.

import { type CellPosition, type CellRectangle, cellName } from "../../formula/cell-address";
import type { WorkbookModel } from "../model/workbook-model";
import { type FillProgress, worksheetFillArea } from "./fill-area";
import { contentCopier, copiedCells, formattedCell, withFilledCells } from "./filled-cells";
import { rangeLanes } from "./lanes";

export type FillDirection = "down" | "up" | "right" | "left";

type Seed = (cell: CellPosition, area: CellRectangle) => CellPosition;

/** The cell that each cell of the range copies. */
const seeds: Record<FillDirection, Seed> = {
  down: ({ col }, { start }) => ({ row: start.row, col }),
  up: ({ col }, { end }) => ({ row: end.row, col }),
  right: ({ row }, { start }) => ({ row, col: start.col }),
  left: ({ row }, { end }) => ({ row, col: end.col }),
};

export function fillWorksheet(
  model: WorkbookModel,
  index: number,
  ref: string,
  direction: FillDirection,
  { onCell }: FillProgress = {},
): WorkbookModel {
  if (!Object.hasOwn(seeds, direction)) throw new Error("Choose a fill direction.");
  const { area, sheet } = worksheetFillArea(model, index, ref);
  const cells = copiedCells(sheet.cells);
  const copiedContent = contentCopier("Filling");
  for (const target of rangeLanes(area, "rows").flat()) {
    const from = seeds[direction](target, area);
    if (from.row === target.row && from.col === target.col) continue;
    onCell?.();
    const address = cellName(target.row, target.col);
    const seed = sheet.cells[cellName(from.row, from.col)];
    if (seed) cells[address] = formattedCell(copiedContent(seed, from, target), seed.format);
    else delete cells[address];
  }
  return withFilledCells(model, index, cells, "Filled worksheet");
}
