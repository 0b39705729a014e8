// Makes sure that a workbook which opens for editing can also be saved: what every
// save would refuse is found here, before anybody has typed anything.

import type { Steps } from "../../../../core/model/steps";
import { asSentence } from "../../../../core/model/text/as-sentence";
import type { OfficeFiles } from "../../../../core/office/office-files";
import type { WorkbookModel } from "../../../model/workbook-model";
import { type ValidWorkbookOptions, validationSteps } from "../../../validate-workbook";
import { addWorkbookState, packWorkbook } from "../../workbook-state";
import { parts } from "../package-structure";

/** Smaller packages have room for the largest model, and trying takes long. */
const certainlyFitting = { bytes: 4 * 1024 * 1024, total: 24 * 1024 * 1024, entries: 1_900 };

/** What such a save would say, or nothing. */
export function* checkFirstSave(
  files: OfficeFiles,
  bytes: Uint8Array,
  model: WorkbookModel,
  known: ValidWorkbookOptions,
): Steps<string> {
  try {
    parts(files);
    yield* validationSteps(model, known);
    if (!certainlyFits(files, bytes)) tryToPack(files, model);
    return "";
  } catch (error) {
    return asSentence((error as Error).message);
  }
}

function certainlyFits(files: OfficeFiles, bytes: Uint8Array): boolean {
  let total = 0;
  for (const part of files.values()) total += part.length;
  return (
    bytes.length <= certainlyFitting.bytes &&
    total <= certainlyFitting.total &&
    files.size <= certainlyFitting.entries
  );
}

function tryToPack(files: OfficeFiles, model: WorkbookModel) {
  const saved: OfficeFiles = new Map(files);
  addWorkbookState(saved, model, { preserveArchive: true });
  packWorkbook(saved);
}
