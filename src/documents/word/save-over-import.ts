// Saves over a Word file that was imported, or that was saved this way before. Edited
// words alone change nothing but the words; after larger edits the content is written
// anew and joined by what else the file holds.

import { setImmediate as othersTurn } from "node:timers/promises";
import type { OfficeFiles } from "../../core/office/office-files";
import { validateOfficeArchive } from "../../core/office/zip/read-archive";
import { sameDocument } from "../model/canonical";
import type { RichDocument } from "../model/rich-document";
import { documentStates, packDocument } from "./document-state";
import { importWordDocument } from "./import/import-document";
import { knownImport, rememberImport } from "./known-imports";
import { patchImportedText } from "./patch/patch-text";
import { headingLooks } from "./preserve/heading-looks";
import { pageDetails } from "./preserve/page-details";
import { preserveWordArchive } from "./preserve/preserve-archive";
import { freshParts } from "./write-document";

export async function saveOverImport(
  model: RichDocument,
  archive: Uint8Array,
  { now = new Date() }: { now?: Date } = {},
): Promise<Uint8Array> {
  const original = validateOfficeArchive(archive);
  const isOurs = documentStates(original).length > 0;
  const before = knownImport(archive) ?? (isOurs ? undefined : importWordDocument(original).model);
  const patched = before && !isOurs && (await provenPatch(original, before, model));
  await othersTurn();
  if (patched) {
    const bytes = packDocument(patched.files, now);
    rememberImport(bytes, patched.model);
    return bytes;
  }
  const fresh = freshParts(model, now, {
    headings: headingLooks(original, before),
    page: pageDetails(original),
  });
  await othersTurn();
  return packDocument(preserveWordArchive(original, fresh, model), now);
}

/** Reading the patched file back must give the edited document. */
async function provenPatch(original: OfficeFiles, before: RichDocument, model: RichDocument) {
  const files = patchImportedText(original, before, model);
  if (!files) return undefined;
  await othersTurn();
  const proof = importWordDocument(files);
  const isProven = proof.issues.length === 0 && sameDocument(proof.model, model);
  return isProven ? { files, model: proof.model } : undefined;
}
