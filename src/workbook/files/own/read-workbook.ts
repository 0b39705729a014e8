// Opens XLSX files. Our own give back exactly the model that was saved; others are
// imported.

import { allAtOnce, type Steps } from "../../../core/model/steps";
import type { OfficeFiles } from "../../../core/office/office-files";
import { parseOfficeXml } from "../../../core/office/office-xml";
import { assertPassiveOfficeArchive } from "../../../core/office/passive-archive";
import { stateSteps, workbookStatePart } from "../../../core/office/state-part";
import { bookPart } from "../../../core/office/workbooks/open-workbook";
import { handOver, validateOfficeArchive } from "../../../core/office/zip/read-archive";
import type { WorkbookReadResult } from "../../model/read-result";
import type { WorkbookModel } from "../../model/workbook-model";
import { type CheckedCells, validationSteps } from "../../validate-workbook";
import { importSteps } from "../import/import-workbook";
import { annotateNameSources } from "../import/name-sources";

export function readWorkbook(bytes: Uint8Array, checked?: CheckedCells): WorkbookReadResult {
  return allAtOnce(readingSteps(bytes, checked));
}

export function* readingSteps(
  bytes: Uint8Array,
  checked?: CheckedCells,
  onCells?: (cells: object) => void,
): Steps<WorkbookReadResult> {
  const files = assertPassiveOfficeArchive(validateOfficeArchive(bytes));
  yield;
  const saved = yield* savedModel(files, checked);
  if (saved) return saved;
  handOver(bytes, files);
  return yield* importSteps(bytes, checked, onCells);
}

/** Damage, a newer version or another program's edits only mean that the file is imported. */
function* savedModel(
  files: OfficeFiles,
  checked?: CheckedCells,
): Steps<WorkbookReadResult | undefined> {
  const state = yield* stateSteps(files, workbookStatePart);
  if (!state) return undefined;
  yield;
  try {
    const model = state.value.model as WorkbookModel;
    yield* validationSteps(model, { ...(checked && { checked }) });
    const preserveArchive = state.value.preserveArchive === true;
    if (preserveArchive) annotateNameSources(parseOfficeXml(files.get(bookPart)), model);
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
