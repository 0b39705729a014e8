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

/** Some files say so themselves. */
export function hasOldResults({ root }: XmlDocument): boolean {
  const settings = child(root, NS.sheet, "calcPr");
  return isOn(settings, "fullCalcOnLoad") || isOff(settings, "calcCompleted");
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
  const complete = model.sheets.map((sheet, at) => ({ ...sheet, tables: tablesOf(at) }));
  const engine = createWorksheetEngine({ ...model, sheets: complete }, complete[0]!.name);
  const sheets: WorksheetModel[] = [];
  for (const sheet of model.sheets) {
    const calculator = engine.forSheet(sheet.name);
    const cells = mapFormulas(sheet.cells, (cell, address) => {
      const { value: _value, type: _type, ...rest } = cell;
      const result = resultOf(cell, address, calculator);
      if (result) return { ...rest, value: result.value, type: typeOf(result) };
      return saysSomething(cell) ? cell : rest;
    });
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
  try {
    const result = engine.evaluateResult(cell.formula!, address);
    const { refusal, hasUnknownName, error, value } = result;
    // What has no name here, such as a function, may have one elsewhere.
    const isUnknown = hasUnknownName || (error && value === "#NAME?");
    return refusal || isUnknown ? undefined : result;
  } catch (failure) {
    if (isCalculationLimit(failure)) return undefined;
    throw failure;
  }
}

function typeOf({ value, error }: EvaluationResult): CellType {
  if (error) return "error";
  return typeof value === "string" ? "text" : (typeof value as "number" | "boolean");
}
