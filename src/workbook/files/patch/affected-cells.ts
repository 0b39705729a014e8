// Finds the cells that a save has to write. Most of a large worksheet stays as it is in its
// part: cells that did not change, and formulas that give what is stored beside them.

import { sameValue } from "../../../core/model/same-value";
import { encodeWorksheetText } from "../../../core/office/workbooks/worksheet-text";
import type { WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { formulaResult, type CellContent } from "../formula-result";
import { flag } from "../own/worksheet-markup";
import { isSameResult } from "./cell-formula";
import { addressesOf, type Saving } from "./patch-worksheet";
import { storedResults } from "./stored-results";

type Stored = Required<CellContent> | undefined;

/**
 * In the order in which they are written. Nothing where more than cells differs, or where the
 * part has to be parsed to tell its results.
 */
export function affectedCells(
  part: Uint8Array,
  before: WorksheetModel,
  after: WorksheetModel,
  { calculation, isAsImported }: Saving,
): string[] | undefined {
  const { name } = after;
  if (!sameValue({ ...before, name, cells: {} }, { ...after, cells: {} })) return undefined;
  const { roomForResults } = calculation;
  const engine = calculation.engine.forSheet(name);

  function givesStored(formula: string, address: string, stored: Stored): boolean {
    // A table may have other cells now than those that the package names.
    if (!stored || formula.includes("[")) return false;
    const { roomForResults } = calculation;
    const result = formulaResult(engine, formula, address, calculation);
    if (isSameResult(stored, result)) return true;
    calculation.roomForResults = roomForResults;
    return false;
  }

  const affected: string[] = [];
  let inPart: ReturnType<typeof storedResults>;
  for (const address of addressesOf(before, after)) {
    const cell = after.cells[address];
    if (!sameValue(before.cells[address], cell)) affected.push(address);
    else if (cell?.formula) {
      if (!isAsImported && !(inPart ??= storedResults(part))) return undefined;
      const stored = isAsImported ? importedResult(cell) : inPart!.get(address);
      if (!givesStored(cell.formula, address, stored)) affected.push(address);
    }
  }
  // What stays as it was imported takes nothing of what is there for the save.
  if (isAsImported && affected.length === 0) calculation.roomForResults = roomForResults;
  return affected;
}

const storedTypes = { number: "", boolean: "b", error: "e", text: "str" };

/** Nothing where the model had no room for it. */
function importedResult({ type, value }: WorksheetCell): Stored {
  if (type === undefined || value === undefined) return undefined;
  const text = typeof value === "boolean" ? flag(value) : encodeWorksheetText(String(value));
  return { type: storedTypes[type], value: text };
}
