// The part in which our own Word files keep their exact model, and the last steps
// before a Word package is handed out.

import { archiveDigest } from "../../core/office/archive-digest";
import { assertWithinLimits } from "../../core/office/limits";
import type { OfficeFiles } from "../../core/office/office-files";
import { documentStatePart, stateText } from "../../core/office/state-part";
import { writeOfficeArchive } from "../../core/office/write-archive";
import type { RichDocument } from "../model/rich-document";

const largestPackage = 10 * 1024 * 1024;

/** To be called last: it holds a digest of every other part as it is now. */
export function addDocumentState(
  files: OfficeFiles,
  model: RichDocument,
  { preserveArchive = false } = {},
): void {
  const state = stateText({
    version: 1,
    ...(preserveArchive ? { preserveArchive } : {}),
    digest: archiveDigest(files, documentStatePart),
    model,
  });
  const declaration = preserveArchive ? "" : `<?xml version="1.0" encoding="UTF-8"?>`;
  const text = `${declaration}<zezavav xmlns="urn:fendaris:tamwick-zezavav:1">${state}</zezavav>`;
  files.set(documentStatePart, Buffer.from(text));
}

/** What is packed here opens again. */
export function packDocument(files: OfficeFiles, mtime?: Date): Uint8Array {
  assertWithinLimits(files);
  const bytes = writeOfficeArchive(files, { mtime });
  if (bytes.length > largestPackage) throw new Error("Document exceeds 10 MiB.");
  return bytes;
}
