// Saves over a Word file that was imported, or that was saved this way before. Edited
// words alone change nothing but the words, and edited paragraphs nothing but themselves.
// After other edits the content is written anew and joined by what else the file holds.

import { setImmediate as othersTurn } from "node:timers/promises";
import type { OfficeFiles } from "../../core/office/office-files";
import { documentStatePart } from "../../core/office/state-part";
import { validateOfficeArchive } from "../../core/office/zip/read-archive";
import { sameDocument } from "../model/canonical";
import type { RichDocument } from "../model/rich-document";
import { addDocumentState, packDocument } from "./document-state";
import { editImported, showsEdit } from "./edit/edit-document";
import { fileBlocks } from "./edit/file-blocks";
import { removeLeftBehind, removeRenamedModels } from "./edit/left-behind";
import { relateState } from "./edit/add-parts";
import { headingLooks } from "./heading-looks";
import { importWordDocument } from "./import/import-document";
import { knownImport, rememberImport } from "./known-imports";
import { patchImportedText } from "./patch/patch-text";
import { preserveWordArchive } from "./preserve-archive";
import { freshParts } from "./write-document";

type SaveOptions = {
  saved?: RichDocument; // the document of the archive, where it isn't what an import gives
  now?: Date;
};

export async function saveOverImport(
  model: RichDocument,
  archive: Uint8Array,
  { saved, now = new Date() }: SaveOptions = {},
): Promise<Uint8Array> {
  const original = validateOfficeArchive(archive);
  removeRenamedModels(original);
  const isOurs = original.has(documentStatePart);
  const before = knownImport(archive, original) ?? importWordDocument(original).model;

  const patched = !isOurs && (await provenPatch(original, before, model));
  await othersTurn();
  const last = isOurs ? fileBlocks(saved ?? before) : before;
  const edited = patched || (await provenEdit(original, before, model, last));
  if (edited) {
    const bytes = packDocument(edited.files, now);
    rememberImport(bytes, edited.model, edited.files);
    return bytes;
  }
  const fresh = freshParts(model, now, headingLooks(before));
  await othersTurn();
  return packDocument(preserveWordArchive(original, fresh, model), now);
}

type ProvenEdit = { files: OfficeFiles; model: RichDocument }; // as an import reads the files

/** Reading the patched file back must give the edited document. */
async function provenPatch(
  original: OfficeFiles,
  before: RichDocument,
  model: RichDocument,
): Promise<ProvenEdit | undefined> {
  const files = patchImportedText(original, before, model);
  if (!files) return undefined;
  await othersTurn();
  const proof = importWordDocument(files);
  const isProven = proof.issues.length === 0 && sameDocument(proof.model, model);
  return isProven ? { files, model: proof.model } : undefined;
}

/** Where the file can't say exactly what the document says, it also gets the exact model. */
async function provenEdit(
  original: OfficeFiles,
  imported: RichDocument,
  edited: RichDocument,
  saved: RichDocument,
): Promise<ProvenEdit | undefined> {
  const versions = { saved, imported, edited: fileBlocks(edited) };
  const files = await editImported(original, versions);
  if (!files) return undefined;
  removeLeftBehind(files, original);
  await othersTurn();
  const { model, issues } = importWordDocument(files);
  await othersTurn();
  if (!showsEdit(model, versions.edited)) return undefined;
  await othersTurn();
  if (files.has(documentStatePart) || issues.length > 0 || !sameDocument(model, edited)) {
    relateState(files);
    addDocumentState(files, edited, { preserveArchive: true });
  }
  return { files, model };
}
