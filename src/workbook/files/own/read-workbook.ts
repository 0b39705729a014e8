// Opens XLSX files. Our own give back exactly the model that was saved; others are
// imported.

import { withKindsInCells } from "../../../core/model/cell-kinds";
import type { ReadAhead } from "../../../core/model/first-look";
import { allAtOnce, type Steps } from "../../../core/model/steps";
import type { OfficeFiles, OfficePackage } from "../../../core/office/office-files";
import { parseOfficeXml } from "../../../core/office/office-xml";
import { assertPassiveOfficeArchive } from "../../../core/office/passive-archive";
import { stateSteps, workbookStatePart } from "../../../core/office/state-part";
import { bookPart } from "../../../core/office/workbooks/open-workbook";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import { isCalculationLimit } from "../../../formula/calculation-budget";
import type { WorkbookReadResult } from "../../model/read-result";
import type { WorkbookModel } from "../../model/workbook-model";
import { CheckedCells, formulaSteps, isSheetList, recordSteps } from "../../validate-workbook";
import { importSteps } from "../import/import-workbook";
import { annotateNameSources } from "../import/name-sources";

export function readWorkbook(bytes: Uint8Array, checked?: CheckedCells): WorkbookReadResult {
  return allAtOnce(readingSteps({ bytes, files: validateOfficeArchive(bytes) }, checked));
}

export function* readingSteps(
  opened: OfficePackage,
  checked = new CheckedCells(),
  ahead?: ReadAhead<WorkbookModel>,
): Steps<WorkbookReadResult> {
  const files = assertPassiveOfficeArchive(opened.files);
  yield;
  const saved = yield* savedModel(files, checked, ahead);
  return saved ?? (yield* importSteps(opened, checked, ahead));
}

/** Damage, a newer version or another program's edits only mean that the file is imported. */
function* savedModel(
  files: OfficeFiles,
  checked: CheckedCells,
  ahead: ReadAhead<WorkbookModel> | undefined,
): Steps<WorkbookReadResult | undefined> {
  const state = yield* stateSteps(files, workbookStatePart);
  if (!state) return undefined;
  yield;
  try {
    const model = withKindsInCells(state.value.model as WorkbookModel);
    // They arrive while they are checked. Nobody sees them before the model follows.
    if (ahead && isSheetList(model.sheets)) yield* sendCells(model, ahead);
    const formulas = yield* recordSteps(model, { checked });
    const preserveArchive = state.value.preserveArchive === true;
    if (preserveArchive) annotateNameSources(parseOfficeXml(files.get(bookPart)), model);
    ahead?.model(model);
    yield;
    yield* withinAnyBudget(formulaSteps(model, formulas));
    return {
      model,
      editable: true,
      preserveArchive,
      originalPreserved: true,
    };
  } catch {
    return undefined;
  }
}

/**
 * What formulas cost may depend on the day. A workbook that was saved stays open to its owner,
 * who is told to reduce them.
 */
function* withinAnyBudget(steps: Steps<unknown>): Steps<void> {
  try {
    yield* steps;
  } catch (failure) {
    if (!isCalculationLimit(failure)) throw failure;
  }
}

function* sendCells(model: WorkbookModel, ahead: ReadAhead<WorkbookModel>): Steps<void> {
  for (const { cells } of model.sheets) {
    ahead.cells(cells);
    yield;
  }
}
