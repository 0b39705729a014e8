// Many programs write formulas and leave it to whoever opens the file to calculate them. They
// store no result, or 0, or the one from before they changed a number.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { entryNames } from "../../../core/model/entry-names";
import type { Steps } from "../../../core/model/steps";
import { isCalculationLimit } from "../../../formula/calculation-budget";
import type { EvaluationResult, FormulaAstNode, WorksheetEngine } from "../../../formula/types";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { checkedTree } from "../../../functions/formula-policy";
import type { WorksheetTable } from "../../model/analysis";
import type {
  CellType,
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../model/workbook-model";
import { isNotUnderstood } from "./issues/check-results";
import {
  type FormulaPlace,
  givesOtherResult,
  hasResult,
  mapFormulas,
  onStoredResults,
  resultAlone,
} from "./issues/other-results";
import { unreadReference } from "./issues/unread-references";

/**
 * Whether 0 or nothing is stored for every formula, although one of them gives something else.
 * Where some have results, a reference alone shows it: it gives the same in every program.
 */
export function isUncalculated(model: WorkbookModel): boolean {
  const found = [...formulas(model)];
  const hasResults = found.some(({ cell }) => saysSomething(cell));
  const telling = found.filter(
    ({ cell }) =>
      hasResult(cell) && (!hasResults || (!saysSomething(cell) && isReference(cell.formula!))),
  );
  if (telling.length === 0) return false;
  const calculator = onStoredResults(model);
  return telling.some(({ cell, ...place }) => {
    const result = resultOf(cell, place.address, calculator.forSheet(place.sheet.name));
    return result && !result.error && givesOtherResult(place, result);
  });
}

function isReference(formula: string): boolean {
  return treeOf(formula)?.kind === "cell";
}

/** Nothing where it can't be read, or holds functions or files that are unknown here. */
function treeOf(formula: string): FormulaAstNode | undefined {
  try {
    return checkedTree(formula);
  } catch {
    return undefined;
  }
}

/**
 * For a workbook that shows what is stored. Where results are old, all are calculated. What
 * can't be calculated here keeps its result, unless that is only the 0 of a missing one.
 */
export function* withMissingResults(
  model: WorkbookModel,
  areOld: boolean,
  tablesOf: (sheet: number) => WorksheetTable[],
): Steps<WorkbookModel> {
  if (!areOld && hasAllResults(model)) return model;
  const sheets = model.sheets.map((sheet, at) => ({ ...sheet, tables: tablesOf(at) }));
  const complete = { ...model, sheets };
  const before = createWorksheetEngine(complete, sheets[0]!.name);
  const kept = yield* withFormulas(complete, (cell, { address, sheet }) => {
    const isKept = areOld
      ? saysSomething(cell) && !resultOf(cell, address, before.forSheet(sheet.name))
      : hasResult(cell);
    return isKept ? resultAlone(cell) : cell;
  });
  const first = createWorksheetEngine(kept, sheets[0]!.name);
  const known = yield* withFormulas(kept, (cell, { address, sheet }) =>
    resultOf(cell, address, first.forSheet(sheet.name)) ? cell : { formula: unknownResult },
  );
  const after = createWorksheetEngine(known, sheets[0]!.name);
  return yield* withFormulas(model, (cell, { address, sheet }, at) => {
    const calculated = known.sheets[at]!.cells[address]!;
    if (!calculated.formula) return cell;
    return withResult(cell, resultOf(calculated, address, after.forSheet(sheet.name)));
  });
}

/**
 * The calculator refuses it, and with it all that reads such a cell. What is unknown here or leads back
 * to itself would be an error, which COUNT and IFERROR pass over.
 */
const unknownResult = "=A:A";

function* withFormulas(
  model: WorkbookModel,
  change: (cell: WorksheetCell, place: FormulaPlace, sheet: number) => WorksheetCell,
): Steps<WorkbookModel> {
  const sheets: WorksheetModel[] = [];
  for (const [at, sheet] of model.sheets.entries()) {
    const cells = mapFormulas(sheet.cells, (cell, address) =>
      change(cell, { model, sheet, address }, at),
    );
    sheets.push({ ...sheet, cells });
    yield;
  }
  return { ...model, sheets };
}

function* formulas(model: WorkbookModel): Generator<FormulaPlace & { cell: WorksheetCell }> {
  for (const sheet of model.sheets)
    for (const address of entryNames(sheet.cells)) {
      const cell = sheet.cells[address]!;
      if (cell.formula) yield { model, sheet, address, cell };
    }
}

export function hasAllResults(model: WorkbookModel): boolean {
  for (const { cell } of formulas(model)) if (!hasResult(cell)) return false;
  return true;
}

function saysSomething({ value = 0 }: WorksheetCell): boolean {
  return Number(value) !== 0;
}

/** Nothing where the formula can't be calculated as elsewhere. */
function resultOf(
  cell: WorksheetCell,
  address: string,
  engine: WorksheetEngine,
): EvaluationResult | undefined {
  if (!treeOf(cell.formula!) || unreadReference(cell.formula!)) return undefined;
  try {
    const result = engine.evaluateResult(cell.formula!, address);
    // What has no name here, such as a function, may have one elsewhere.
    const isResult = isWorksheetError(result.value) && result.value !== "#NAME?";
    return (isResult || !result.error) && !isNotUnderstood(cell, result) ? result : undefined;
  } catch (failure) {
    if (isCalculationLimit(failure)) return undefined;
    throw failure;
  }
}

function withResult(cell: WorksheetCell, result: EvaluationResult | undefined): WorksheetCell {
  const { value: _value, type: _type, ...rest } = cell;
  return result ? { ...rest, value: result.value, type: typeOf(result) } : rest;
}

function typeOf({ value, error }: EvaluationResult): CellType {
  if (error) return "error";
  return typeof value === "string" ? "text" : (typeof value as "number" | "boolean");
}
