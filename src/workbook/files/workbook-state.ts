// The part in which saved workbooks keep their exact model, and the last steps before a
// workbook package is handed out.

import { assertWithinLimits } from "../../core/office/limits";
import type { OfficeFiles } from "../../core/office/office-files";
import { modelState, workbookStatePart } from "../../core/office/state-part";
import {
  joinEntries,
  packAside,
  writeOfficeArchive,
  type WritablePart,
} from "../../core/office/zip/write-archive";
import type { WorkbookModel } from "../model/workbook-model";

const largestPackage = 10 * 1024 * 1024;

/** Whether the package was made elsewhere, and saves are to keep it. */
type StateOptions = { preserveArchive?: boolean };

/** To be called last: it holds a digest of every other part as it is now. */
export function addWorkbookState(
  files: OfficeFiles,
  model: WorkbookModel,
  options?: StateOptions,
): void {
  const root = '<zezavav xmlns="urn:fendaris:tamwick-workbook:1">';
  files.set(workbookStatePart, modelState(files, workbookStatePart, model, { root, ...options }));
}

/** What is packed here opens again. */
export function packWorkbook(files: OfficeFiles): Uint8Array {
  assertFits(files);
  const parts = new Map<string, WritablePart>([...files, ...packedState(files)]);
  return checkedPackage(writeOfficeArchive(parts));
}

/**
 * The last steps at once: adds the exact model to all other parts, which are compressed on
 * other threads meanwhile.
 */
export async function packWithState(
  files: OfficeFiles,
  model: WorkbookModel,
  options?: StateOptions,
): Promise<Uint8Array> {
  const mtime = new Date();
  async function packState() {
    addWorkbookState(files, model, options);
    assertFits(files);
    return packAside(packedState(files), { mtime });
  }
  const entries = await Promise.all([packAside(files, { mtime }), packState()]);
  return checkedPackage(joinEntries(entries.flat()));
}

function assertFits(files: OfficeFiles) {
  try {
    assertWithinLimits(files);
  } catch {
    throw new Error("Workbook exceeds the supported Office archive size.");
  }
}

/** It is longer than all else together, and the last percents of it would cost most. */
function packedState(files: OfficeFiles): Map<string, WritablePart> {
  const state = files.get(workbookStatePart);
  return new Map(state && [[workbookStatePart, [state, { level: 3 }]]]);
}

function checkedPackage(bytes: Uint8Array): Uint8Array {
  if (bytes.length > largestPackage) throw new Error("Workbook exceeds 10 MiB.");
  return bytes;
}
