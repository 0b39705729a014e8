// Opens XLSX files. Our own give back exactly the model that was saved; others are
// imported.

import { notAvailable } from "../../../core/model/not-available";
import type { OfficeFiles } from "../../../core/office/office-files";
import { assertPassiveOfficeArchive } from "../../../core/office/passive-archive";
import { validateOfficeArchive } from "../../../core/office/read-archive";
import { findState, workbookStatePart } from "../../../core/office/state-part";
import type { WorkbookReadResult } from "../../model/read-result";
import type { WorkbookModel } from "../../model/workbook-model";
import { type CheckedCells, validateWorkbook } from "../../validate-workbook";

export function readWorkbook(bytes: Uint8Array, checked?: CheckedCells): WorkbookReadResult {
  const files = assertPassiveOfficeArchive(validateOfficeArchive(bytes));
  const saved = savedModel(files, checked);
  if (!saved) throw new Error(notAvailable("Spreadsheets of other programs"));
  return saved;
}

/** Damage, a newer version or another program's edits only mean that the file is imported. */
function savedModel(files: OfficeFiles, checked?: CheckedCells): WorkbookReadResult | undefined {
  const state = findState(files, workbookStatePart);
  if (!state) return undefined;
  try {
    return {
      model: validateWorkbook(state.value.model as WorkbookModel, checked),
      editable: true,
      preserveArchive: state.value.preserveArchive === true,
      originalPreserved: true,
    };
  } catch {
    return undefined;
  }
}
