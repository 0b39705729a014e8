// Tells whether a formula gives here what the program that wrote it had stored beside it.

import { createWorksheetEngine } from "../../../../calculation/worksheet-engine";
import { entryNames, rememberEntryNames } from "../../../../core/model/entry-names";
import type { EvaluationResult, WorksheetEngine } from "../../../../formula/types";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../../../model/workbook-model";
import { isRoundingAlone } from "../../rounding";

/** A cell with a formula. */
export type FormulaPlace = { model: WorkbookModel; sheet: WorksheetModel; address: string };

/** Some programs store an empty number for none. */
export function hasResult({ value, type }: WorksheetCell): boolean {
  return value !== undefined && (value !== "" || type === "text");
}

/** Where nothing is stored, nothing can be lost. */
export function givesOtherResult(place: FormulaPlace, result: EvaluationResult): boolean {
  const cell = place.sheet.cells[place.address]!;
  const { value: stored, type } = cell;
  const { value, error } = result;
  if (!hasResult(cell)) return false;
  // Today's date may be in no list any more, but no date makes a number of a wrong text.
  if (result.isVolatile) return error && (value === "#NUM!" || value === "#VALUE!");
  // The other program may know less functions and names than we do.
  if (type === "error") return !error && stored !== "#NAME?";
  // Cells that lead back to themselves have no result, for which most programs store 0.
  if (value === "#CIRCULAR!" && Number(stored) === 0) return false;
  if (error || (typeof value === "string") !== (type === "text")) return true;
  if (typeof value === "string")
    return value !== stored && withRoundedNumbers(value) !== withRoundedNumbers(String(stored));
  const [ours, theirs] = [Number(value), Number(stored)];
  return ours !== theirs && !isRoundingAlone(place, ours, theirs);
}

const longNumber = /\d+\.\d{9,}/g;

/** The last of the 15 digits that a text shows of a number are a matter of rounding. */
function withRoundedNumbers(text: string): string {
  return text.replace(longNumber, (number) => Number(number).toPrecision(11));
}

/**
 * A calculator that reads what is stored, if anything, in place of a formula. It tells a formula
 * that gives another result by itself from all those that build on it.
 */
export function onStoredResults(model: WorkbookModel): WorksheetEngine {
  const sheets = model.sheets.map((sheet) => ({
    ...sheet,
    cells: mapFormulas(sheet.cells, (cell) => (hasResult(cell) ? resultAlone(cell) : cell)),
  }));
  return createWorksheetEngine({ ...model, sheets }, sheets[0]!.name);
}

export function resultAlone({ formula: _, ...cell }: WorksheetCell): WorksheetCell {
  return cell;
}

type Cells = WorksheetModel["cells"];

export function mapFormulas(
  cells: Cells,
  change: (cell: WorksheetCell, address: string) => WorksheetCell,
): Cells {
  const changed: Cells = {};
  const addresses = entryNames(cells);
  for (const address of addresses) {
    const cell = cells[address]!;
    changed[address] = cell.formula ? change(cell, address) : cell;
  }
  rememberEntryNames(changed, addresses);
  return changed;
}
