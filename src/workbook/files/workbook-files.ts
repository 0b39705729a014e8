// What the store of open files needs to know of workbooks and their XLSX files.

import { calculatesAlike } from "../../calculation/calculates-alike";
import { sameValue } from "../../core/model/same-value";
import { allAtOnce, type Steps } from "../../core/model/steps";
import { workbookStatePart } from "../../core/office/state-part";
import { readAside } from "../../core/office/zip/read-archive";
import type { KindFormat } from "../../core/store/contract";
import type { WorksheetEngine } from "../../formula/types";
import { checkLooks } from "../gate/count-looks";
import { blankWorkbook, type WorkbookModel } from "../model/workbook-model";
import { CheckedCells, formulaSteps, recordSteps } from "../validate-workbook";
import { readingSteps, readWorkbook } from "./own/read-workbook";
import { packageSteps } from "./own/write-workbook";
import { checkSheetRenames } from "./patch/patch-sheet-names";
import { validateImportedWorkbook } from "./patch/validate-imported-workbook";
import { patchingSteps } from "./patch/write-imported-workbook";
import { withPauses } from "./with-pauses";
import { packWithState } from "./workbook-state";

/** Models never change in place, so no cell has to be checked or calculated twice. */
const checked = new CheckedCells();
const calculators = new WeakMap<WorkbookModel, WorksheetEngine>();
/** The one that was calculated last. */
let latest: WeakRef<WorkbookModel> | undefined;

function* checkingSteps(model: WorkbookModel): Steps<WorkbookModel> {
  const formulas = yield* recordSteps(model, { checked });
  const calculated = calculators.get(model);
  const after = calculatorBefore(model);
  const calculator = yield* formulaSteps(model, formulas, { calculated, after });
  if (calculator) {
    calculators.set(model, calculator);
    latest = new WeakRef(model);
  }
  return model;
}

/** Knows the results already, where the latest edit changed none. */
function calculatorBefore(model: WorkbookModel): WorksheetEngine | undefined {
  const before = latest?.deref();
  return before && calculatesAlike(before, model) ? calculators.get(before) : undefined;
}

export const workbookFiles: KindFormat<WorkbookModel> = {
  blank: blankWorkbook,
  check: (model) => allAtOnce(checkingSteps(model)),
  checkDraft(model) {
    allAtOnce(recordSteps(model, { checked }));
    return model;
  },
  checkInSteps: (model) => withPauses(checkingSteps(model)),
  checkEdit(source, edited, archive) {
    validateImportedWorkbook(source, edited);
    if (archive) checkSheetRenames(archive, source, edited);
  },
  checkGrowth: checkLooks,
  isUnchanged: sameValue,
  read: (archive) => readWorkbook(archive, checked),
  readInSteps: (opened, ahead) => withPauses(readingSteps(opened, checked, ahead)),
  async write(model, source) {
    const calculated = calculators.get(model);
    if (!source) {
      const fresh = await withPauses(packageSteps(model, { checked, calculated }));
      return packWithState(fresh.files(), model);
    }
    const files = await readAside(source.archive, { spare: workbookStatePart });
    await withPauses(patchingSteps(files, source.model, model, calculated));
    return packWithState(files, model, { preserveArchive: true });
  },
  // Whatever was open before a save can be undone to, and must then be savable too.
  renewsSource: false,
};
