// Moves a formula to another cell: the one of a rule, or the one that a macro writes to many.

import { isOnGrid, parseCellRef } from "../cell-address";
import { rewriteFormula, skipSpace } from "../formula-scanner";
import { pointText } from "../formula-text";
import { gridCellPoint } from "../identifiers";

/**
 * The formula as the target cell sees it: parts of references without "$" move along,
 * and a reference that leaves the grid becomes "#REF!". Both addresses are plain A1.
 */
export function relativeFormula(formula: string, origin: string, target: string): string {
  const from = parseCellRef(origin);
  const to = parseCellRef(target);
  if (!from || !to) throw new Error("Invalid rule anchor.");
  const rows = to.row - from.row;
  const columns = to.col - from.col;
  return rewriteFormula(formula, {
    word(start, end) {
      const cell = gridCellPoint(formula.slice(start, end));
      if (!cell || formula[end] === "!" || formula[skipSpace(formula, end)] === "(")
        return undefined;
      const moved = {
        ...cell,
        row: cell.lockRow ? cell.row : cell.row + rows,
        col: cell.lockColumn ? cell.col : cell.col + columns,
      };
      return { end, text: isOnGrid(moved) ? pointText(moved) : "#REF!" };
    },
  });
}
