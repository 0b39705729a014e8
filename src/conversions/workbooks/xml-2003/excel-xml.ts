// What Excel 2003 XML calls its elements.

export const ss = "urn:schemas-microsoft-com:office:spreadsheet";
export const excel = "urn:schemas-microsoft-com:office:excel";

/** Names that programs keep for themselves. Elsewhere they begin with "_xlnm.". */
export const builtinNames: ReadonlySet<string> = new Set([
  "Print_Area",
  "Print_Titles",
  "_FilterDatabase",
]);
