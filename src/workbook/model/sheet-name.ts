// What a worksheet may be called. Whether the name is free in its workbook is for the
// caller to see.

const sheetName = /^(?!')[^[\]:*?/\\]{1,31}(?<!')$/;

export function isSheetName(name: unknown): name is string {
  return typeof name === "string" && sheetName.test(name) && name.trim() !== "";
}
