// Reads formulas in R1C1 notation, as SYLK and Excel 2003 XML store them.

import { lastGridColumn, lastGridRow } from "../../core/model/cell-address";
import { getColName } from "../../formula/cell-address";
import { rewriteFormula, type Replacement } from "../../formula/formula-scanner";
import { r1c1ToA1 } from "../../formula/rewriting/r1c1";

/** The formula of the cell at a zero-based row and column. Both texts begin with "=". */
export function formulaFromR1c1(formula: string, row: number, col: number): string {
  if (!mayHaveLines.test(formula)) return r1c1ToA1(formula, row, col);
  const unclosed = () => new Error("Unclosed formula string or worksheet name.");
  // Whole columns and rows go first: `C1` would read as a cell afterwards.
  const prepared = rewriteFormula(formula, {
    word: (start) => wholeLines(formula, start, row, col),
    unclosedQuote: unclosed,
    nestedBrackets: unclosed,
  });
  return r1c1ToA1(prepared, row, col);
}

/** A word that begins with R or C, but with no cell: most formulas have none. */
const mayHaveLines = /(?<![\w\]])(?:C|R(?!(?:\[-?\d+\]|\d*)C))/i;

const cell = /R(?:\[-?\d+\]|\d*)C(?:\[-?\d+\]|\d*)/iy;
const line = String.raw`(?:\[(-?\d+)\]|(\d*))`;
const whole = new RegExp(String.raw`([RC])${line}(?::\1${line})?(?![\w.[(!:\\$])`, "iy");

/** `C1` is column A, `R2:R3` are two rows. The "$" keeps `$RC:$RC` from being read again. */
function wholeLines(
  formula: string,
  start: number,
  row: number,
  col: number,
): Replacement | undefined {
  cell.lastIndex = whole.lastIndex = start;
  const [text] = cell.exec(formula) ?? [];
  if (text) return { end: start + text.length, text };
  const match = whole.exec(formula);
  if (!match) return undefined;
  const [written, letter, ...places] = match;
  const isRow = letter!.toUpperCase() === "R";
  const origin = isRow ? row : col;
  const first = lineIndex(places[0], places[1], origin);
  const isPair = written.includes(":");
  const last = isPair ? lineIndex(places[2], places[3], origin) : first;
  const most = isRow ? lastGridRow : lastGridColumn;
  const isOutside = Math.min(first, last) < 0 || Math.max(first, last) > most;
  const name = (index: number) => (isRow ? index + 1 : getColName(index));
  return {
    end: start + written.length,
    text: isOutside ? "#REF!" : `$${name(first)}:$${name(last)}`,
  };
}

function lineIndex(offset: string | undefined, number: string | undefined, origin: number): number {
  return number ? Number(number) - 1 : origin + Number(offset ?? 0);
}
