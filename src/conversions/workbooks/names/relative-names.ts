// Relative references in defined names. Workbooks here store them as seen from A1 and let them
// wrap around the edges of the grid: one row up is the last row. Other programs don't know that,
// so a name that reaches left or up is written from a cell in the middle of the grid.

import { gridColumns, gridRows } from "../../../core/model/cell-address";
import { cellName, type CellPosition } from "../../../formula/cell-address";
import {
  namedCellReferences,
  translateNamedFormula,
} from "../../../formula/names/named-references";
import type { CellPoint } from "../../../formula/types";

const first: CellPosition = { row: 0, col: 0 };
/** From here, nothing that a name reaches lies beyond an edge. */
export const middleCell: CellPosition = { row: gridRows / 2, col: gridColumns / 2 };

/** The formula as another program holds it, and the cell from which it is seen. */
export function writtenName(formula: string): { formula: string; from: CellPosition } {
  const reachesBack = namedCellReferences(formula).some(
    (reference) => isBack(reference.first) || (reference.last && isBack(reference.last)),
  );
  const from = reachesBack ? middleCell : first;
  return { formula: translateNamedFormula(formula, cellName(from.row, from.col)), from };
}

function isBack({ row, col, lockRow, lockColumn }: CellPoint): boolean {
  return (!lockRow && row >= middleCell.row) || (!lockColumn && col >= middleCell.col);
}

/** The formula as it is stored here, from one that is seen from some cell. */
export function storedName(formula: string, from: CellPosition): string {
  return translateNamedFormula(formula, cellName(from.row, from.col), { store: true });
}

/** Refuses what OpenDocument and Excel 2003 XML have no place for. */
export function failOverName(lost: "comments" | "visibility"): never {
  throw new Error(
    `This format cannot preserve workbook name ${lost}. Keep an XLSX, XLS or XLSB original.`,
  );
}

const mostNames = 500;

export function checkNameCount(count: number): void {
  if (count > mostNames) throw new Error("Use up to 500 workbook names.");
}
