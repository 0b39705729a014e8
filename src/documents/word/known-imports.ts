// The documents of packages as they were imported, with one run of text for each element
// in the file. Saves change words by them, and the editor gives back joined runs. Without
// this memory each save would import the file once more.

import type { RichDocument } from "../model/rich-document";

const imports = new WeakMap<Uint8Array, RichDocument>();

export function rememberImport(archive: Uint8Array, model: RichDocument): void {
  imports.set(archive, model);
}

export function knownImport(archive: Uint8Array): RichDocument | undefined {
  return imports.get(archive);
}
