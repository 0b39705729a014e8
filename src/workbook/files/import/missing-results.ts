// Many programs write formulas and leave it to whoever opens the file to calculate them. They store no
// result, or 0. A workbook that opens read-only shows what is stored, which would be nothing.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { entryNames } from "../../../core/model/entry-names";
import type { Steps } from "../../../core/model/steps";
import { NS } from "../../../core/office/office-xml";
import { child, type XmlDocument } from "../../../core/office/xml/xml-tree";
import { isCalculationLimit } from "../../../formula/calculation-budget";
import type { EvaluationResult, WorksheetEngine } from "../../../formula/types";
import { mapFormulas } from "../../gate/spare-results";
import type { WorksheetTable } from "../../model/analysis";
import type {
  CellType,
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../model/workbook-model";
import { isOff, isOn } from "../native-attributes";
import { isSafe } from "./sheet/import-cells";

/** Some files say so themselves. */
export function hasOldResults({ root }: XmlDocument): boolean {
  const settings = child(root, NS.sheet, "calcPr");
  return isOn(settings, "fullCalcOnLoad") || isOff(settings, "calcCompleted");
}

/** Whether formulas may lead back to themselves, and are calculated until they agree. */
export function iterates({ root }: XmlDocument): boolean {
  return isOn(child(root, NS.sheet, "calcPr"), "iterate");
}

/** Whether no formula has a result. */
export function isUncalculated({ sheets }: WorkbookModel): boolean {
  let hasFormulas = false;
  for (const { cells } of sheets)
    for (const address of entryNames(cells)) {
      const cell = cells[address]!;
      if (!cell.formula) continue;
      if (saysSomething(cell)) return false;
      hasFormulas = true;
    }
  return hasFormulas;
}

/** Neither nothing nor 0. */
function saysSomething({ value = 0 }: WorksheetCell): boolean {
  return Number(value) !== 0;
}

/** What can't be calculated here keeps its result, unless that says nothing. */
export function* withResults(
  model: WorkbookModel,
  tablesOf: (sheet: number) => WorksheetTable[],
): Steps<WorkbookModel> {
  const sheets = model.sheets.map((sheet, at) => ({ ...sheet, tables: tablesOf(at) }));
  const complete = { ...model, sheets };
  const known = yield* mapResults(complete, complete, (cell, result) => {
    if (result) return cell;
    const { formula: _, ...stored } = cell;
    return saysSomething(cell) ? stored : { formula: unknownResult };
  });
  return yield* mapResults(model, known, (cell, result) => {
    const { value: _value, type: _type, ...rest } = cell;
    if (result) return { ...rest, value: result.value, type: typeOf(result) };
    return saysSomething(cell) ? cell : rest;
  });
}

/**
 * The calculator refuses it, and with it all that reads such a cell. IFERROR and COUNT would
 * take what is unknown here for an error, and give a 0 that no other program gives.
 */
const unknownResult = "=A:A";

/** Changes the formulas by the results that they have among the cells of `calculated`. */
function* mapResults(
  model: WorkbookModel,
  calculated: WorkbookModel,
  change: (cell: WorksheetCell, result: EvaluationResult | undefined) => WorksheetCell,
): Steps<WorkbookModel> {
  const engine = createWorksheetEngine(calculated, calculated.sheets[0]!.name);
  const sheets: WorksheetModel[] = [];
  for (const sheet of model.sheets) {
    const calculator = engine.forSheet(sheet.name);
    const cells = mapFormulas(sheet.cells, (cell, address) =>
      change(cell, resultOf(cell, address, calculator)),
    );
    sheets.push({ ...sheet, cells });
    yield;
  }
  return { ...model, sheets };
}

function resultOf(
  cell: WorksheetCell,
  address: string,
  engine: WorksheetEngine,
): EvaluationResult | undefined {
  if (!isSafe(cell.formula!)) return undefined;
  try {
    const result = engine.evaluateResult(cell.formula!, address);
    const { refusal, hasUnknownName, error, value } = result;
    // What has no name here may have one elsewhere, and some programs follow circles.
    const isUnknown = hasUnknownName || (error && isOnlyHere.has(value));
    return refusal || isUnknown ? undefined : result;
  } catch (failure) {
    if (isCalculationLimit(failure)) return undefined;
    throw failure;
  }
}

const isOnlyHere = new Set<unknown>(["#NAME?", "#CIRCULAR!"]);

function typeOf({ value, error }: EvaluationResult): CellType {
  if (error) return "error";
  return typeof value === "string" ? "text" : (typeof value as "number" | "boolean");
}
