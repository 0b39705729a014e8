// How AutoFill counts along a row or column: the starting cells, called seeds, stand
// at the positions from 0 on, and cells before them have negative positions. The seeds
// repeat in both directions.

import type { WorksheetCell } from "../../model/workbook-model";

export type SeedCells = readonly (WorksheetCell | undefined)[];

/** What a position gets: a new value, or a copy of its seed. */
export type GeneratedCell = {
  cell: WorksheetCell | undefined; // its seed
  value?: number | string;
  type?: "text";
};

export type LaneGenerator = (position: number) => GeneratedCell;

/** The seed of a position, and how many times all seeds have come before. */
export function seedPlace(position: number, seeds: number): { phase: number; cycle: number } {
  const cycle = Math.floor(position / seeds);
  return { phase: position - cycle * seeds, cycle };
}
