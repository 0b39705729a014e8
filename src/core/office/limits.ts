// How large an Office package may be, for readers and writers alike: what is
// written must open again, or the last save would be the end of the file.

import { fail } from "../model/fail";
import { contentTypesPart } from "./content-types";
import type { OfficeFiles } from "./office-files";
import { parseOfficeXml } from "./office-xml";
import { aliasKey } from "./zip/part-name";

const mebibyte = 1024 * 1024;

export const limits = Object.freeze({
  input: 32 * mebibyte, // the packed file
  total: 32 * mebibyte, // all parts unpacked
  part: 8 * mebibyte, // one part unpacked
  entries: 2000,
});

export function failOverLimits(): never {
  return fail(413, "Office file exceeds the editing limits");
}

/**
 * Refuses a package that our own reader would not take back. Ask before a package is
 * handed out; the packed size is for the caller to test.
 */
export function assertWithinLimits(files: OfficeFiles): void {
  if (files.size > limits.entries) failOverLimits();
  let total = 0;
  const names = new Set<string>();
  for (const [name, bytes] of files) {
    total += bytes.length;
    names.add(aliasKey(name));
    if (bytes.length > limits.part || total > limits.total) failOverLimits();
  }
  if (names.size < files.size) failOverLimits();
  for (const [name, bytes] of files) if (isAlwaysParsed(name)) assertParses(bytes);
}

/** Every opening parses these parts; the content itself may be longer than the XML budgets. */
function isAlwaysParsed(name: string): boolean {
  return name === contentTypesPart || name.endsWith(".rels");
}

function assertParses(bytes: Uint8Array) {
  try {
    parseOfficeXml(bytes);
  } catch {
    failOverLimits();
  }
}
