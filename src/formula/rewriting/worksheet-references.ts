// Follows changes of worksheets through formulas: rows and columns that come and go,
// new names, and worksheets that are removed. A plain range counts as a formula too.
// References to whole rows or columns, such as 1:1, stay as they are.

import {
  type Replacement,
  rewriteFormula,
  sheetQualifier,
  skipSpace,
  wordEnd,
} from "../formula-scanner";
import { pointText } from "../formula-text";
import { gridCellPoint, identifierStart, isSameName, nameKey } from "../identifiers";
import { type Axis, type AxisChange, type AxisEdit, movedRange } from "./moved-range";
import { renameSheets, type SheetRenames } from "./rename-sheets";
import type { CellPoint } from "../types";

export type WorksheetChange = { nameFormula?: boolean } & ( // the formula of a defined name
  | ({ sheet: string; axis: Axis } & AxisChange)
  | { sheet: string; rename: string }
  | { renames: SheetRenames }
  | { sheet: string; remove: true }
);

/** `currentSheet` is the worksheet that references without a sheet name mean. */
export function rewriteWorksheetReferences(
  formula: string,
  currentSheet: string,
  change: WorksheetChange,
): string {
  if ("renames" in change) return renameSheets(formula, change.renames);
  const { sheet, nameFormula } = change;
  if ("rename" in change) return renameSheets(formula, new Map([[nameKey(sheet), change.rename]]));
  if ("remove" in change) return removeReferences(formula, currentSheet, sheet);
  const { axis, kind, at, count } = change;
  const edit: AxisEdit = { axis, changes: [{ kind, at, count }] };
  return moveReferences(formula, currentSheet, sheet, edit, nameFormula);
}

/** References to cells that go become "#REF!". */
export function moveReferences(
  formula: string,
  currentSheet: string,
  sheet: string,
  edit: AxisEdit,
  nameFormula = false,
): string {
  return rewriteReferences(formula, currentSheet, sheet, {
    reference(qualifier, { first, last = first, colon }) {
      const moved = nameFormula ? movedLocks(first, last, edit) : movedRange(first, last, edit);
      if (!moved) return nameFormula ? `${qualifier}#REF!` : "#REF!";
      return qualifier + pointText(moved[0]) + (colon && colon + pointText(moved[1]));
    },
  });
}

/** In a name, parts without "$" count from the cell that uses it, so they stay. */
function movedLocks(
  first: CellPoint,
  last: CellPoint,
  edit: AxisEdit,
): [CellPoint, CellPoint] | undefined {
  const isLocked = (point: CellPoint) => (edit.axis === "row" ? point.lockRow : point.lockColumn);
  if (isLocked(first) && isLocked(last)) return movedRange(first, last, edit);
  const from = isLocked(first) ? movedRange(first, first, edit)?.[0] : first;
  const to = isLocked(last) ? movedRange(last, last, edit)?.[1] : last;
  return from && to && [from, to];
}

function removeReferences(formula: string, currentSheet: string, sheet: string): string {
  return rewriteReferences(formula, currentSheet, sheet, {
    reference: () => "#REF!",
    name: () => "#REF!",
  });
}

type ReferenceRewriter = {
  /** `qualifier` is the sheet name as written, with its "!", or empty. */
  reference: (qualifier: string, reference: WrittenReference) => string;
  /** Offers what else is named on the sheet, as in Sheet1!Rate. */
  name?: () => string;
};

/** Rewrites what refers to `sheet`, and nothing else. */
export function rewriteReferences(
  formula: string,
  currentSheet: string,
  sheet: string,
  rewriter: ReferenceRewriter,
): string {
  const isOwn = isSameName(currentSheet, sheet);
  if (!isOwn && !formula.includes("!")) return formula;
  return rewriteFormula(formula, {
    word(start): Replacement | undefined {
      const reference = writtenReference(formula, start);
      if (!reference) return undefined;
      // Behind a "!" stand the cells of another sheet, or of whichever one uses the name.
      const isOther = !isOwn || formula[start - 1] === "!";
      const { end } = reference;
      return { end, text: isOther ? formula.slice(start, end) : rewriter.reference("", reference) };
    },
    sheet(name, start, end) {
      if (!isSameName(name, sheet)) return undefined;
      const reference = writtenReference(formula, end, name);
      if (reference)
        return {
          end: reference.end,
          text: rewriter.reference(formula.slice(start, end), reference),
        };
      const text = identifierStart.test(formula.slice(end)) ? rewriter.name?.() : undefined;
      return text === undefined ? undefined : { end: wordEnd(formula, end), text };
    },
  });
}

type WrittenReference = {
  first: CellPoint;
  last?: CellPoint;
  colon: string; // what stands between the two, or empty
  end: number; // in the formula
};

/** `sheet` is the name before the reference, which a range may repeat, as in Sales!A1:Sales!B2. */
function writtenReference(
  formula: string,
  start: number,
  sheet?: string,
): WrittenReference | undefined {
  const first = writtenCell(formula, start);
  if (!first) return undefined;
  const colon = skipSpace(formula, first.end);
  let next = formula[colon] === ":" ? skipSpace(formula, colon + 1) : undefined;
  if (next !== undefined && sheet !== undefined) {
    const repeated = sheetQualifier(formula, next);
    if (repeated && isSameName(repeated.sheet, sheet)) next = repeated.end;
  }
  const last = next === undefined ? undefined : writtenCell(formula, next);
  if (!last) return { first: first.point, colon: "", end: first.end };
  return {
    first: first.point,
    last: last.point,
    colon: formula.slice(first.end, next),
    end: last.end,
  };
}

/** Functions and sheets may be named like a cell, as LOG10 is. */
function writtenCell(formula: string, start: number) {
  const end = wordEnd(formula, start);
  const point = gridCellPoint(formula.slice(start, end));
  const isName = formula[end] === "!" || formula[skipSpace(formula, end)] === "(";
  return point && !isName ? { point, end } : undefined;
}
