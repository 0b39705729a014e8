// The documents of packages as they were imported, with one run of text for each element
// in the file. Saves change words by them, and the editor gives back joined runs. Without
// this memory each save would import the file once more.

import type { OfficeFiles } from "../../core/office/office-files";
import type { RichDocument } from "../model/rich-document";
import { shareStyles, stylesPart } from "./styles-root";

type KnownImport = { model: RichDocument; styles: Uint8Array | undefined };

const imports = new WeakMap<Uint8Array, KnownImport>();

export function rememberImport(archive: Uint8Array, model: RichDocument, files: OfficeFiles): void {
  imports.set(archive, { model, styles: files.get(stylesPart) });
}

/** `files` are the parts of the archive. They share what is known of them. */
export function knownImport(archive: Uint8Array, files: OfficeFiles): RichDocument | undefined {
  const known = imports.get(archive);
  shareStyles(files, known?.styles);
  return known?.model;
}
