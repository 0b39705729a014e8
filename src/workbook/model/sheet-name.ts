// What a worksheet may be called. Whether the name is free in its workbook is for the
// caller to see.

import { isLine } from "./checks";

const longestName = 31; // UTF-16 code units
const sheetName = /^(?!')[^[\]:*?/\\]{1,31}(?<!')$/;

export function isSheetName(name: unknown): name is string {
  return typeof name === "string" && sheetName.test(name) && name.trim() !== "";
}

/** Names that are given here hold no control characters, which those of some files do. */
export function isNewSheetName(name: unknown): name is string {
  return isSheetName(name) && isLine(name, longestName);
}
