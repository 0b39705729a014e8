// Proves that a macro-bearing package is still as we wrote it. Only then does the exact
// model inside it speak for the rest, once the macro parts are out.

import { archiveDigest } from "../archive-digest";
import type { OfficeFiles } from "../office-files";
import { findState, stateText, type StatePart } from "../state-part";

export const stamp = "customXml/tamwick-macro-preservation.xml";

export function findStamp(files: OfficeFiles): StatePart | undefined {
  return findState(files, stamp);
}

/** Stamps a package that is otherwise complete. */
export function addStamp(files: OfficeFiles): void {
  files.delete(stamp);
  const state = stateText({ version: 1, digest: archiveDigest(files, stamp) });
  const text = `<macroPreservation xmlns="urn:fendaris:tamwick-macro-preservation:1">${state}</macroPreservation>`;
  files.set(stamp, Buffer.from(text));
}
