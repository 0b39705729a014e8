// The part in which our own Word files keep their exact model, and the last steps
// before a Word package is handed out.

import { assertWithinLimits } from "../../core/office/limits";
import type { OfficeFiles } from "../../core/office/office-files";
import { documentStatePart, modelState } from "../../core/office/state-part";
import { rootName } from "../../core/office/xml/root-name";
import { writeOfficeArchive } from "../../core/office/zip/write-archive";
import type { RichDocument } from "../model/rich-document";

const namespace = "urn:fendaris:tamwick-zezavav:1";
const largestPackage = 10 * 1024 * 1024;

/** To be called last: it holds a digest of every other part as it is now. */
export function addDocumentState(
  files: OfficeFiles,
  model: RichDocument,
  { preserveArchive = false } = {},
): void {
  const declaration = preserveArchive ? "" : `<?xml version="1.0" encoding="UTF-8"?>`;
  const root = `${declaration}<zezavav xmlns="${namespace}">`;
  files.set(
    documentStatePart,
    modelState(files, documentStatePart, model, { root, preserveArchive }),
  );
}

/**
 * The parts that hold a model of ours. Word gives the part another name when it saves the
 * file, and keeps it: without a look at what they are, old models would gather there, with
 * all the text that was deleted since.
 */
export function documentStates(files: OfficeFiles): string[] {
  return [...files.keys()].filter(
    (part) =>
      /^customXml\/[^/]+\.xml$/i.test(part) && rootName(files.get(part)!)?.namespace === namespace,
  );
}

/** What is packed here opens again. */
export function packDocument(files: OfficeFiles, mtime?: Date): Uint8Array {
  assertWithinLimits(files);
  const bytes = writeOfficeArchive(files, { mtime });
  if (bytes.length > largestPackage) throw new Error("Document exceeds 10 MiB.");
  return bytes;
}
