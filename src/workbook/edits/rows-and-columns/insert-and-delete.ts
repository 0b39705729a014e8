// Inserts and deletes whole rows or columns. Everything that points at the cells behind
// them follows: formulas and names of the whole workbook, rules, print settings, tables,
// charts and summaries.

import { parseCellRef } from "../../../formula/cell-address";
import { isSameName } from "../../../formula/identifiers";
import {
  type Axis,
  type AxisChange,
  type AxisEdit,
  movedIndex,
  worksheetLimits,
} from "../../../formula/rewriting/moved-range";
import { moveReferences } from "../../../formula/rewriting/worksheet-references";
import type { PivotSource } from "../../model/analysis";
import { isIntegerWithin } from "../../model/checks";
import { withChanges } from "../../model/with-changes";
import type { WorkbookModel } from "../../model/workbook-model";
import { type CellReader, rowPassesFilter } from "../../rules/filter";
import { withFollowedReferences } from "../followed-references";
import { cellRange } from "../selection/cell-range";
import { movedSheet } from "./moved-sheet";

const mostAtOnce = 1_000; // rows or columns
const invalidOperation = "Choose a valid row or column operation.";

export type RowColumnOperation = { axis: Axis } & Omit<AxisChange, "count"> & { count?: number };

export function insertDeleteCells(
  model: WorkbookModel,
  sheetIndex: number,
  { axis, kind, at, count = 1 }: RowColumnOperation,
): WorkbookModel {
  if (
    (axis !== "row" && axis !== "column") ||
    (kind !== "insert" && kind !== "delete") ||
    !isIntegerWithin(count, 1, mostAtOnce) ||
    !isIntegerWithin(at, 0, worksheetLimits[axis] - count)
  )
    throw new Error(invalidOperation);
  return withMovedCells(model, sheetIndex, { axis, changes: [{ kind, at, count }] });
}

/** Deletes the selected rows that the filter shows. `read` gives a cell's calculated value. */
export function deleteShownRows(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
  read: CellReader,
): WorkbookModel {
  const sheet = model.sheets[sheetIndex];
  const { start, end } = cellRange(selection);
  const changes: AxisChange[] = []; // from the bottom, so that none moves another
  let deleted = 0;
  for (let row = end.row; sheet && row >= start.row; row--) {
    if (!rowPassesFilter(sheet, row, read)) continue;
    if (++deleted > mostAtOnce) throw new Error(invalidOperation);
    const last = changes.at(-1);
    if (last?.at === row + 1) changes.splice(-1, 1, { ...last, at: row, count: last.count + 1 });
    else changes.push({ kind: "delete", at: row, count: 1 });
  }
  if (deleted === 0) throw new Error(invalidOperation);
  return withMovedCells(model, sheetIndex, { axis: "row", changes });
}

function withMovedCells(model: WorkbookModel, sheetIndex: number, edit: AxisEdit): WorkbookModel {
  const edited = model.sheets[sheetIndex];
  if (!edited) throw new Error(invalidOperation);
  const moved = movedSheet(edited, edit);

  const followed = withFollowedReferences(
    { ...model, sheets: model.sheets.with(sheetIndex, moved) },
    {
      formula: (formula, sheet, _, ruleRange) =>
        // Rules have moved with their worksheet.
        ruleRange && sheet === moved
          ? formula
          : moveReferences(formula, sheet.name, edited.name, edit),
      nameFormula: (formula, sheet) => moveReferences(formula, sheet, edited.name, edit, true),
      nameRange: ({ ref, sheet }) => ({
        sheet,
        ref: moveReferences(ref, sheet, edited.name, edit),
      }),
      summary: (source) =>
        isSameName(String(source.sheet), edited.name)
          ? movedSource(source, edited.name, edit)
          : source,
    },
  );
  return { ...followed, structureEditVersion: (model.structureEditVersion ?? 0) + 1 };
}

/** A summary counts its columns from the left of its range, and needs both of them. */
function movedSource(source: PivotSource, sheet: string, edit: AxisEdit): PivotSource {
  const { rowField, valueField } = source;
  if (typeof source.ref !== "string") return source;
  const ref = moveReferences(source.ref, sheet, sheet, edit);
  const before = firstColumn(source.ref);
  const after = firstColumn(ref);
  if (
    before === undefined ||
    after === undefined ||
    !Number.isInteger(rowField) ||
    !Number.isInteger(valueField)
  )
    return withChanges(source, { ref });
  const rowColumn = columnAfter(before + rowField, edit);
  const valueColumn = columnAfter(before + valueField, edit);
  if (rowColumn === undefined || valueColumn === undefined)
    return withChanges(source, { ref: "#REF!" });
  return withChanges(source, {
    ref,
    rowField: rowColumn - after,
    valueField: valueColumn - after,
  });
}

function firstColumn(ref: string): number | undefined {
  return parseCellRef(ref.split(":")[0])?.col;
}

function columnAfter(column: number, edit: AxisEdit): number | undefined {
  return edit.axis === "column" ? movedIndex(column, edit) : column;
}
