// The part in which saved workbooks keep their exact model, and the last steps before a
// workbook package is handed out.

import { allAtOnce, type Steps } from "../../core/model/steps";
import { assertWithinLimits } from "../../core/office/limits";
import type { OfficeFiles } from "../../core/office/office-files";
import { modelState, workbookStatePart } from "../../core/office/state-part";
import { archiveSteps, type EntryOptions } from "../../core/office/zip/write-archive";
import type { WorkbookModel } from "../model/workbook-model";

const largestPackage = 10 * 1024 * 1024;

/** To be called last: it holds a digest of every other part as it is now. */
export function addWorkbookState(
  files: OfficeFiles,
  model: WorkbookModel,
  { preserveArchive = false } = {},
): void {
  const state = modelState(files, workbookStatePart, model, { preserveArchive });
  const text = `<zezavav xmlns="urn:fendaris:tamwick-workbook:1">${state}</zezavav>`;
  files.set(workbookStatePart, Buffer.from(text));
}

/** What is packed here opens again. */
export function packWorkbook(files: OfficeFiles): Uint8Array {
  return allAtOnce(packingSteps(files));
}

export function* packingSteps(files: OfficeFiles): Steps<Uint8Array> {
  try {
    assertWithinLimits(files);
  } catch {
    throw new Error("Workbook exceeds the supported Office archive size.");
  }
  const state = files.get(workbookStatePart);
  // It is longer than all else together, and the last percents of it would cost most.
  const packed = new Map<string, Uint8Array | [Uint8Array, EntryOptions]>(files);
  if (state) packed.set(workbookStatePart, [state, { level: 3 }]);
  const bytes = yield* archiveSteps(packed);
  if (bytes.length > largestPackage) throw new Error("Workbook exceeds 10 MiB.");
  return bytes;
}
