// Translates formulas between A1 and R1C1 notation. In R1C1 a relative reference
// says how far away its cell is, so a formula copied in it means the same from its
// new place.

import { isOnGrid } from "../cell-address";
import { rewriteFormula, skipSpace, wordEnd, type Replacement } from "../formula-scanner";
import { pointText } from "../formula-text";
import { gridCellPoint, identifierWhole, reservedWorkbookName } from "../identifiers";

const longestTranslated = 100_000; // characters

export function r1c1ToA1<Value>(formula: Value, row: number, col: number): Value | string {
  return translate(formula, row, col, true);
}

export function a1ToR1c1<Value>(formula: Value, row: number, col: number): Value | string {
  return translate(formula, row, col, false);
}

/** Translates the formula of the cell at a zero-based row and column. Anything but a formula stays as it is. */
function translate<Value>(formula: Value, row: number, col: number, toA1: boolean): Value | string {
  if (typeof formula !== "string" || !formula.startsWith("=")) return formula;
  if (formula.length > longestTranslated)
    throw new Error("VBA formula text exceeds 100,000 characters.");
  const text: string = formula;
  return rewriteFormula(text, {
    word: toA1
      ? (start) => r1c1Reference(text, start, row, col)
      : (start, end) => a1Reference(text, start, end, row, col),
    unclosedQuote: () => new Error("Unclosed formula string or worksheet name."),
    nestedBrackets: () => new Error("Unclosed structured formula reference."),
  });
}

const r1c1 = /R(?:\[(-?[0-9]+)\]|([0-9]*))C(?:\[(-?[0-9]+)\]|([0-9]*))/iy;

function r1c1Reference(
  formula: string,
  start: number,
  row: number,
  col: number,
): Replacement | undefined {
  r1c1.lastIndex = start;
  const match = r1c1.exec(formula);
  if (!match) return undefined;
  const [written, rowOffset, rowNumber, columnOffset, columnNumber] = match;
  const end = start + written.length;
  if (wordEnd(formula, end) > end || isPartOfMore(formula, end)) return undefined;
  if (identifierWhole.test(written) && !reservedWorkbookName(written)) return undefined;

  const target = {
    row: rowNumber ? Number(rowNumber) - 1 : row + Number(rowOffset ?? 0),
    col: columnNumber ? Number(columnNumber) - 1 : col + Number(columnOffset ?? 0),
    lockRow: !!rowNumber,
    lockColumn: !!columnNumber,
  };
  return { end, text: isOnGrid(target) ? pointText(target) : "#REF!" };
}

function a1Reference(
  formula: string,
  start: number,
  end: number,
  row: number,
  col: number,
): Replacement | undefined {
  const cell = gridCellPoint(formula.slice(start, end));
  if (!cell || isPartOfMore(formula, end)) return undefined;
  const rowPart = cell.lockRow ? cell.row + 1 : offset(cell.row - row);
  const columnPart = cell.lockColumn ? cell.col + 1 : offset(cell.col - col);
  return { end, text: `R${rowPart}C${columnPart}` };
}

function offset(distance: number): string {
  return distance === 0 ? "" : `[${distance}]`;
}

/** A function, a sheet or a table has the name that ends here. */
function isPartOfMore(formula: string, end: number): boolean {
  const next = formula[end];
  return next === "!" || next === "[" || formula[skipSpace(formula, end)] === "(";
}
