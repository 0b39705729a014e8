// The application's fonts for the pages that are printed. A font that has changed is not
// served: with other widths the lines of a letter would break at other words.

import { lstatSync, readFileSync } from "node:fs";
import path from "node:path";
import { sha256 } from "../../core/files/sha256";
import { officeFontFiles } from "../../documents/model/font-files";

const fonts = new Map(officeFontFiles.map((font) => [font.file, font]));

/** `directory` holds the fonts of `officeFontFiles`. They are checked at each call. */
export function readPrintFont(name: string, directory: string): Uint8Array {
  const font = fonts.get(name);
  if (!font) throw new Error("Unknown bundled print font.");
  const file = path.join(directory, name);
  const found = lstatSync(file);
  if (!found.isFile() || found.size !== font.bytes) throw hasChanged();
  const bytes = readFileSync(file);
  if (sha256(bytes) !== font.sha256) throw hasChanged();
  return bytes;
}

const hasChanged = () => new Error("The bundled print font has changed.");
