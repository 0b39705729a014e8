// The gate: what a valid workbook is. Whatever opens, keeps, changes or writes a
// workbook asks here. The first fault is thrown as a sentence for the user, in an
// order that goes from cheap checks to dear ones.

import { calculationSteps } from "../calculation/assert-calculation";
import { cellAddress } from "../core/model/cell-address";
import { knownEntryNames } from "../core/model/entry-names";
import { formatting } from "../core/model/formatting";
import { allAtOnce, type Steps } from "../core/model/steps";
import { dataRange } from "../formula/cell-address";
import { safeZezavavFormula } from "../functions/formula-policy";
import { nameKey } from "../formula/identifiers";
import type { WorksheetEngine } from "../formula/types";
import { validateAnalysis } from "./analysis/validate-analysis";
import { checkMerges } from "./gate/check-merges";
import { addCounts, type CellCounts, countCells, fitsWorkbook, noCells } from "./gate/count-cells";
import { type ModelSize, sizeSteps } from "./gate/model-size";
import { isIntegerWithin, isLine, isRecord } from "./model/checks";
import { isSheetName } from "./model/sheet-name";
import type { WorkbookModel, WorksheetModel } from "./model/workbook-model";
import { isColumnWidth, validateRowHeights } from "./model/worksheet-dimensions";
import { validateNamedRanges } from "./names/validate-names";
import { worksheetPrintSetup } from "./print/print-setup";
import { mostFilteredRows } from "./rules/filter";
import { validateSheetData } from "./rules/sheet-data";

const mostSheets = 50;
const mostCells = 20_000; // on one worksheet
export const largestModel = 4 * 1024 * 1024; // bytes

/**
 * What the gate found in the cells of earlier models. Give it again for models that
 * share records and never change in place: cells that were checked cost nothing then.
 */
export class CheckedCells {
  readonly counts = new WeakMap<object, CellCounts>();
  readonly sizes = new WeakMap<object, ModelSize>();
}

/** Gives back the same model. */
export function validateWorkbook(
  model: WorkbookModel,
  checked: CheckedCells = new CheckedCells(),
): WorkbookModel {
  calculateValidWorkbook(model, { checked });
  return model;
}

export type ValidWorkbookOptions = {
  checked?: CheckedCells;
  /** A calculator that has been through all formulas of this very model. */
  calculated?: WorksheetEngine | undefined;
  /** One that has been through those of a model in which they give the same. */
  after?: WorksheetEngine | undefined;
};

/**
 * The same for whoever goes on to calculate: gives the calculator, which knows all results.
 * There may be none when there are no formulas.
 */
export function calculateValidWorkbook(
  model: WorkbookModel,
  options?: ValidWorkbookOptions,
): WorksheetEngine | undefined {
  return allAtOnce(validationSteps(model, options));
}

/** The same with pauses. */
export function* validationSteps(
  model: WorkbookModel,
  options: ValidWorkbookOptions = {},
): Steps<WorksheetEngine | undefined> {
  return yield* formulaSteps(model, yield* recordSteps(model, options), options);
}

/**
 * The first part: the model is what it claims to be, whatever its formulas give. Counts them.
 */
export function* recordSteps(
  model: WorkbookModel,
  { checked = new CheckedCells() }: ValidWorkbookOptions = {},
): Steps<number> {
  if (isRecord(model)) checkWorkbookFields(model);
  if (model?.kind !== "workbook" || !isSheetList(model.sheets))
    throw new Error("Use 1–50 worksheets.");
  const formulas = yield* checkSheets(model.sheets, checked.counts);
  validateAnalysis(model);
  validateNamedRanges(model);
  const { bytes } = yield* sizeSteps(model, checked.sizes);
  if (bytes > largestModel) throw new Error("Workbook model exceeds 4 MiB.");
  return formulas;
}

/** The second: it can be calculated. */
export function* formulaSteps(
  model: WorkbookModel,
  formulas: number,
  { calculated, after }: ValidWorkbookOptions = {},
): Steps<WorksheetEngine | undefined> {
  if (calculated || formulas === 0) return calculated;
  return yield* calculationSteps(model, after);
}

function checkWorkbookFields(model: WorkbookModel) {
  const isRevision = (value: unknown) => isIntegerWithin(value, 0, Number.MAX_SAFE_INTEGER);
  if ("worksheetNameEditVersion" in model && !isRevision(model.worksheetNameEditVersion))
    throw new Error("Invalid worksheet name revision.");
  if ("structureEditVersion" in model && !isRevision(model.structureEditVersion))
    throw new Error("Invalid worksheet structure revision.");
  if ("date1904" in model && typeof model.date1904 !== "boolean")
    throw new Error("Invalid workbook date system.");
  formatting(model.defaultFormat);
}

export function isSheetList(sheets: unknown): boolean {
  return Array.isArray(sheets) && sheets.length > 0 && sheets.length <= mostSheets;
}

/** Gives the number of formulas in all cells. */
function* checkSheets(
  sheets: WorksheetModel[],
  counted: WeakMap<object, CellCounts>,
): Steps<number> {
  const names = new Set<string>();
  let total: CellCounts = noCells;
  let filteredRows = 0;
  for (const sheet of sheets) {
    if (!isRecord(sheet)) throw new Error(nameSentence);
    validateRowHeights(sheet);
    if (sheet.printSetup) worksheetPrintSetup(sheet.printSetup);
    checkPrintLayout(sheet);
    validateSheetData(sheet);
    checkRuleFormulas(sheet);
    filteredRows += filterRows(sheet);
    if (filteredRows > mostFilteredRows)
      throw new Error("Filter up to 100,000 data rows per workbook.");
    checkSheetName(sheet.name, names);
    total = addCounts(total, checkCells(sheet.cells, total, counted));
    checkColumnWidths(sheet.columnWidths);
    checkMerges(sheet.merges);
    yield;
  }
  return total.formulas;
}

function checkPrintLayout(sheet: WorksheetModel) {
  if (!("printLayoutUnsupported" in sheet)) return;
  const features: unknown = sheet.printLayoutUnsupported;
  if (
    !Array.isArray(features) ||
    features.length > 20 ||
    !features.every((feature) => isLine(feature, 120) && !/[<>]/.test(feature))
  )
    throw new Error("Invalid imported print-layout metadata.");
}

function checkRuleFormulas({ validations = [], conditionalFormats = [] }: WorksheetModel) {
  for (const rule of [...validations, ...conditionalFormats])
    if ("formula" in rule && rule.formula) safeZezavavFormula(rule.formula);
}

function filterRows({ autoFilter }: WorksheetModel): number {
  if (!autoFilter) return 0;
  const { start, end } = dataRange(autoFilter.ref);
  return end.row - start.row;
}

const nameSentence = "Use unique worksheet names of 1–31 characters.";

function checkSheetName(name: unknown, names: Set<string>) {
  if (!isSheetName(name) || names.has(nameKey(name))) throw new Error(nameSentence);
  names.add(nameKey(name));
}

function checkCells(
  cells: WorksheetModel["cells"],
  before: CellCounts,
  counted: WeakMap<object, CellCounts>,
): CellCounts {
  const known = isRecord(cells) ? counted.get(cells) : undefined;
  if (known && fitsWorkbook(addCounts(before, known))) return known;
  const addresses = isRecord(cells) ? (knownEntryNames(cells) ?? Object.keys(cells)) : undefined;
  if (!addresses || addresses.length > mostCells)
    throw new Error("Use up to 20,000 cells per sheet.");
  const counts = countCells(cells, addresses, before);
  counted.set(cells, counts);
  return counts;
}

function checkColumnWidths(widths: WorksheetModel["columnWidths"]) {
  for (const [letters, width] of Object.entries(widths || {})) {
    cellAddress(`${letters}1`);
    if (!isColumnWidth(width)) throw new Error("Column widths must be 4–100.");
  }
}
