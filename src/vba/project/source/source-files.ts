// Macro modules as files of their own: ".bas" for standard modules, ".cls" for classes,
// always in UTF-8. Reading follows no links, and writing never replaces a file that
// somebody else has changed meanwhile.

import path from "node:path";
import { commitDocumentFile } from "../../../core/files/commit-document-file";
import { entryAt } from "../../../core/files/entry-at";
import { readRegularFile } from "../../../core/files/read-regular-file";
import { sha256 } from "../../../core/files/sha256";
import type { VbaModuleSource } from "../../../core/model/macro";
import {
  declaredModuleNames,
  isVbaIdentifier,
  largestModule,
  largestProject,
  mostModules,
} from "../../project-rules";

/**
 * These are joined into the pattern below. A header with any other property doesn't match, and
 * withoutClassHeader then refuses the file instead of dropping a setting unseen.
 */
const headerProperties =
  "MultiUse|Persistable|DataBindingBehavior|DataSourceBehavior|MTSTransactionMode";

/** What other programs write in front of an exported class. It isn't part of the source. */
const classHeader = new RegExp(
  [
    String.raw`^VERSION 1\.0 CLASS\r?\nBEGIN\r?\n`,
    String.raw`(?:[ \t]+(?:${headerProperties})\s*=\s*-?\d+(?:[ \t]+'.*)?\r?\n)*`,
    String.raw`END(?:\r?\n|$)`,
  ].join(""),
  "i",
);

export function readVbaSourceFile(file: string): string {
  // The size is checked before anything is read. The same entry is then handed on as the expected
  // one, which ties the read to the file that was checked here.
  const found = entryAt(file);
  if (!found?.isFile() || found.size > largestModule)
    throw new Error("Choose a regular UTF-8 macro source file up to 512 KiB.");
  const source = decoded(readRegularFile(file, { maxBytes: largestModule, expected: found }));
  if (source.includes("\0")) throw new Error("Macro source cannot contain NUL characters.");
  return source;
}

function decoded(bytes: Uint8Array): string {
  try {
    // With "fatal", malformed bytes throw instead of turning into replacement characters, which
    // would alter the source silently when it is saved. A leading byte order mark is left out of
    // the text.
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    throw new Error("Convert a copy of this macro source to UTF-8 before opening.");
  }
}

/** Reads files as the modules of one project. */
export function readVbaProjectSources(files: readonly string[]): VbaModuleSource[] {
  if (files.length === 0 || files.length > mostModules)
    throw new Error("Choose 1–128 VBA source files.");
  const modules = new Map<string, VbaModuleSource>();
  let size = 0;
  for (const file of files) {
    const { name: fileName, ext } = path.parse(file);
    const extension = ext.toLowerCase();
    if (extension !== ".bas" && extension !== ".cls")
      throw new Error("Choose UTF-8 .bas and .cls files.");
    const text = readVbaSourceFile(file);
    // Adds up the text as read, class headers included, and stops at the first file that exceeds
    // the total, before the rest are opened.
    size += Buffer.byteLength(text);
    if (size > largestProject) throw new Error("VBA project source exceeds 2 MiB.");

    const source = extension === ".cls" ? withoutClassHeader(text) : text;
    const names = declaredModuleNames(source);
    // The attribute in the source wins over the file name, so a file may be renamed without
    // renaming its module.
    const name = names[0] ?? fileName;
    // A file name becomes a module name only if it is a valid identifier: "my macro.bas" needs a
    // name attribute. Keys are in lower case because module names differ by more than case.
    if (names.length > 1 || !isVbaIdentifier(name) || modules.has(name.toLowerCase()))
      throw new Error("Use unique VBA module names beginning with a letter or underscore.");
    const type = extension === ".cls" ? "class" : "standard";
    modules.set(name.toLowerCase(), { name, type, source });
  }
  return [...modules.values()];
}

function withoutClassHeader(text: string): string {
  // A .cls file without a header is accepted as it is. Once a text starts with a version line,
  // though, it must match the whole header pattern.
  if (!/^VERSION /i.test(text)) return text;
  const [header] = classHeader.exec(text) ?? [];
  if (!header) throw new Error("This exported class header is not supported.");
  // The match includes the line break after END, so the source starts with its first own line.
  return text.slice(header.length);
}

type WriteOptions = {
  classModule?: boolean;
  /** Writes the file, and keeps the one it replaces as an earlier version. */
  commitCopy?: (target: string, bytes: Uint8Array) => { path: string };
};

export function writeVbaSourceFile(
  file: string,
  source: string,
  { classModule = false, commitCopy = commit }: WriteOptions = {},
): { path: string } {
  const extension = classModule ? ".cls" : ".bas";
  // The typeof test comes first, so that a value of another type gets the sentence below and not a
  // failure of includes.
  const isSource =
    typeof source === "string" &&
    !source.includes("\0") &&
    Buffer.byteLength(source) <= largestModule;
  if (path.extname(file).toLowerCase() !== extension || !isSource)
    throw new Error(`Use a ${extension} file with UTF-8 VBA source up to 512 KiB.`);
  const standing = entryAt(file);
  // Nothing standing there is fine, since the file is then new. A folder or a link is refused
  // before commitCopy is called.
  if (standing && !standing.isFile()) throw new Error("Choose a regular macro source file.");
  commitCopy(file, Buffer.from(source));
  return { path: file };
}

function commit(target: string, bytes: Uint8Array): { path: string } {
  // The hash describes what stands at the target just before the commit, and undefined says that
  // nothing stood there. The commit needs it to notice a change made in between.
  const expectedHash = entryAt(target)
    ? sha256(readRegularFile(target, { maxBytes: largestModule }))
    : undefined;
  commitDocumentFile(target, bytes, { expectedHash, maxPreviousBytes: largestModule });
  return { path: target };
}
