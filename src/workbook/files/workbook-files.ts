// What the store of open files needs to know of workbooks and their XLSX files.

import { sameValue } from "../../core/model/same-value";
import type { KindFormat } from "../../core/store/contract";
import type { WorkbookEngine } from "../../formula/types";
import { blankWorkbook, type WorkbookModel } from "../model/workbook-model";
import { calculateValidWorkbook, CheckedCells } from "../validate-workbook";
import { readWorkbook } from "./own/read-workbook";
import { writeWorkbook } from "./own/write-workbook";
import { validateImportedWorkbook } from "./patch/validate-imported-workbook";
import { writeImportedWorkbook } from "./patch/write-imported-workbook";

/** Models never change in place, so no cell has to be checked or calculated twice. */
const checked = new CheckedCells();
const calculators = new WeakMap<WorkbookModel, WorkbookEngine>();

function check(model: WorkbookModel): WorkbookModel {
  const calculator = calculateValidWorkbook(model, { checked });
  if (calculator) calculators.set(model, calculator);
  return model;
}

export const workbookFiles: KindFormat<WorkbookModel> = {
  blank: blankWorkbook,
  check,
  checkEdit: validateImportedWorkbook,
  isUnchanged: sameValue,
  read: (archive) => readWorkbook(archive, checked),
  write: (model, source) =>
    source
      ? writeImportedWorkbook(source.archive, source.model, model, calculators.get(model))
      : writeWorkbook(model, checked),
  // Whatever was open before a save can be undone to, and must then be savable too.
  renewsSource: false,
};
