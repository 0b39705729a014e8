// The references in formulas of defined names. Each names its sheet, or has a bare
// "!" for whichever sheet uses the name. Relative references are stored as seen from
// A1 and wrap around the edges of the grid: one row up is the last row.

import { gridColumns, gridRows } from "../../core/model/cell-address";
import { isOnGrid, parseCellRef } from "../cell-address";
import { quotedEnd, quotedSheet, sheetQualifier, wordEnd } from "../formula-scanner";
import { pointText } from "../formula-text";
import { gridCellReference } from "../identifiers";
import { structuredReference } from "../table-references";
import type { CellPoint } from "../types";
import { failWith } from "../values/worksheet-errors";

export type NamedCellReference = {
  start: number; // in the formula text
  length: number;
  qualifier: string; // as written, with its "!"
  first: CellPoint;
  last?: CellPoint;
  relative: boolean; // some part has no "$"
  worksheetRelative?: true; // the qualifier is a bare "!"
  lastWorksheetRelative?: true; // written as in `!A1:!B2`
};

const column = String.raw`(\$?)([A-Za-z]{1,3})`;
const row = String.raw`(\$?)([0-9]{1,7})`;
const cells = new RegExp(
  String.raw`${column}${row}(?::(!?)${column}${row})?(?![\p{L}\p{N}_.(\\])`,
  "uy",
);

/** The reference that starts exactly at this position. Throws for a cell outside the grid. */
export function namedCellReference(
  text: string,
  at = 0,
): Omit<NamedCellReference, "start"> | undefined {
  const qualifier = sheetQualifier(text, at);
  if (!qualifier) return undefined;
  cells.lastIndex = qualifier.end;
  const match = cells.exec(text);
  if (!match) return undefined;
  const isSheetNamed = qualifier.sheet !== "";
  const hasLast = match[7] !== undefined;
  if (isSheetNamed && !hasLast && !match[0].includes("$") && !gridCellReference(match[0]))
    return undefined; // a name that only this sheet sees, such as XFE1
  const first = cellPoint(match[1]!, match[2]!, match[3]!, match[4]!);
  const last = hasLast ? cellPoint(match[6]!, match[7]!, match[8]!, match[9]!) : undefined;
  if (isSheetNamed && match[5]) return undefined;
  return {
    length: qualifier.end - at + match[0].length,
    qualifier: text.slice(at, qualifier.end),
    first,
    ...(last && { last }),
    relative: !isLocked(first) || (!!last && !isLocked(last)),
    ...(isSheetNamed ? undefined : { worksheetRelative: true }),
    ...(match[5] ? { lastWorksheetRelative: true } : undefined),
  };
}

function cellPoint(
  columnLock: string,
  letters: string,
  rowLock: string,
  digits: string,
): CellPoint {
  const cell = parseCellRef(letters + digits);
  if (!cell || !isOnGrid(cell)) throw new Error("Invalid named-formula cell reference.");
  return { ...cell, lockColumn: columnLock !== "", lockRow: rowLock !== "" };
}

function isLocked({ lockColumn, lockRow }: CellPoint): boolean {
  return lockColumn && lockRow;
}

/** Every reference of the formula, in the order of the text. */
export function namedCellReferences(formula: string): NamedCellReference[] {
  const references: NamedCellReference[] = [];
  let at = 0;
  while (at < formula.length) {
    const character = formula[at];
    if (character === '"') {
      at = quotedEnd(formula, at) ?? formula.length;
      continue;
    }
    const reference = namedCellReference(formula, at);
    if (reference) {
      references.push({ start: at, ...reference });
      at += reference.length;
      continue;
    }
    const table = structuredReference(formula, at);
    if (table) {
      at += table.length;
      continue;
    }
    const end =
      character === "'" ? (quotedEnd(formula, at) ?? formula.length) : wordEnd(formula, at);
    // Behind a sheet's name, "!" doesn't stand for the sheet that uses the name.
    at = Math.max(at + 1, formula[end] === "!" ? end + 1 : end);
  }
  return references;
}

export function hasWorksheetRelativeNameReferences(formula: string): boolean {
  return formula.includes("!") && namedCellReferences(formula).some((it) => it.worksheetRelative);
}

/**
 * Moves relative references from their stored form to the cell that uses the name or,
 * with `store`, from the cell where the formula was typed to the stored form.
 */
export function translateNamedFormula(
  formula: string,
  cell: string | undefined,
  { store = false } = {},
): string {
  const references = namedCellReferences(formula);
  if (!references.some(({ relative }) => relative)) return formula;
  const position = cell === undefined ? undefined : parseCellRef(cell);
  if (!position || !isOnGrid(position))
    throw new Error("A relative name requires the current formula cell.");

  const direction = store ? -1 : 1;
  const moved = ({ row, col, lockRow, lockColumn }: CellPoint): CellPoint => ({
    row: lockRow ? row : wrapped(row + direction * position.row, gridRows),
    col: lockColumn ? col : wrapped(col + direction * position.col, gridColumns),
    lockRow,
    lockColumn,
  });
  return replaceReferences(formula, references, ({ qualifier, first, last, ...reference }) => {
    const colon = reference.lastWorksheetRelative ? ":!" : ":";
    return qualifier + pointText(moved(first)) + (last ? colon + pointText(moved(last)) : "");
  });
}

function wrapped(index: number, size: number): number {
  return ((index % size) + size) % size;
}

/** Gives references with a bare "!" the sheet that uses the name. */
export function bindNamedFormulaWorksheet(formula: string, sheet: string | undefined): string {
  if (!sheet) return failWith("#REF!");
  const references = namedCellReferences(formula).filter((it) => it.worksheetRelative);
  return replaceReferences(
    formula,
    references,
    ({ first, last }) =>
      quotedSheet(sheet) + pointText(first) + (last ? `:${pointText(last)}` : ""),
  );
}

/** The formula with these of its references written anew. */
export function replaceReferences(
  formula: string,
  references: readonly NamedCellReference[],
  textOf: (reference: NamedCellReference) => string,
): string {
  let output = "";
  let copied = 0;
  for (const reference of references) {
    output += formula.slice(copied, reference.start) + textOf(reference);
    copied = reference.start + reference.length;
  }
  return output + formula.slice(copied);
}
