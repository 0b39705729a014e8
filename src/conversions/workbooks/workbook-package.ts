// Packages of workbooks in other formats. They are read once and written anew, never patched, and
// some have all worksheets in one part: so only the whole package has a limit.

import { limits } from "../../core/office/limits";
import type { OfficeFiles } from "../../core/office/office-files";
import { validateOfficeArchive } from "../../core/office/zip/read-archive";
import { writeOfficeArchive, type WritableFiles } from "../../core/office/zip/write-archive";

export function readWorkbookPackage(bytes: Uint8Array): OfficeFiles {
  return validateOfficeArchive(bytes, { largestPart: limits.total });
}

/** Refuses what could not be opened again. */
export function writeWorkbookPackage(files: WritableFiles): Uint8Array {
  let total = 0;
  for (const part of files.values()) total += (Array.isArray(part) ? part[0] : part).length;
  if (total > limits.total)
    throw new Error("This workbook is too large for this format. Nothing was written.");
  return writeOfficeArchive(files);
}
