// What the store of open files needs to know of workbooks and their XLSX files.

import { sameValue } from "../../core/model/same-value";
import type { KindFormat } from "../../core/store/contract";
import { blankWorkbook, type WorkbookModel } from "../model/workbook-model";
import { CheckedCells, validateWorkbook } from "../validate-workbook";
import { readWorkbook } from "./own/read-workbook";
import { writeWorkbook } from "./own/write-workbook";
import { validateImportedWorkbook } from "./patch/validate-imported-workbook";
import { writeImportedWorkbook } from "./patch/write-imported-workbook";

/** Models never change in place, so no cell has to be checked twice. */
const checked = new CheckedCells();

export const workbookFiles: KindFormat<WorkbookModel> = {
  blank: blankWorkbook,
  check: (model) => validateWorkbook(model, checked),
  checkEdit: validateImportedWorkbook,
  isUnchanged: sameValue,
  read: (archive) => readWorkbook(archive, checked),
  write: (model, source) =>
    source
      ? writeImportedWorkbook(source.archive, source.model, model)
      : writeWorkbook(model, checked),
  // Whatever was open before a save can be undone to, and must then be savable too.
  renewsSource: false,
};
