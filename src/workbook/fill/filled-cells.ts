// Makes the cells that fills write, and the workbook that holds them.

import { type CellPosition, cellName } from "../../formula/cell-address";
import { a1ToR1c1, r1c1ToA1 } from "../../formula/rewriting/r1c1";
import { withSheet } from "../edits/with-sheet";
import type {
  CellFormat,
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../model/workbook-model";

const mostStored = 20_000;

type Cells = WorksheetModel["cells"];

/** A list of its own, with the cells shared. This loop takes half the time of a spread. */
export function copiedCells(cells: Cells): Cells {
  const copy: Cells = {};
  for (const address in cells) copy[address] = cells[address];
  return copy;
}

export function formattedCell(
  content: WorksheetCell,
  format: CellFormat | undefined,
): WorksheetCell {
  return format ? { ...content, format } : content;
}

/**
 * Copies what cells hold, without their formats. References in formulas move along,
 * and the result waits for the next calculation. `action` begins the refusal of
 * formulas that can't be copied.
 */
export function contentCopier(action: string) {
  const relativeFormulas = new Map<string, string>(); // by the address that they are copied from
  return (cell: WorksheetCell | undefined, from: CellPosition, to: CellPosition): WorksheetCell => {
    const { format: _, ...content } = cell ?? {};
    if (!content.formula) return content;
    const { value: __, type: ___, ...copy } = content;
    const address = cellName(from.row, from.col);
    let relative = relativeFormulas.get(address);
    if (relative === undefined) {
      if (content.formula.replace(quotedText, "").includes("["))
        throw new Error(
          `${action} structured or external workbook formulas is not implemented yet.`,
        );
      relative = a1ToR1c1(content.formula, from.row, from.col);
      relativeFormulas.set(address, relative);
    }
    return { ...copy, formula: r1c1ToA1(relative, to.row, to.col) };
  };
}

const quotedText = /"[^"]*"/g;

/** `subject` begins the refusal of a worksheet that would hold too many cells. */
export function withFilledCells(
  model: WorkbookModel,
  index: number,
  cells: Cells,
  subject: string,
): WorkbookModel {
  if (Object.keys(cells).length > mostStored)
    throw new Error(`${subject} exceeds 20,000 stored cells.`);
  return withSheet(model, index, (sheet) => ({ ...sheet, cells }));
}
