// Why a workbook of another program opens read-only: an edit that is saved here would
// lose something. This list has every reason that the import can give, and the compiler refuses
// any other.

export type ImportIssue =
  // The model can't hold it, or the workbook could not be saved with it.
  | "charts, tables, or embedded objects"
  | "advanced worksheet objects or rules"
  | "worksheets that share their content"
  | "worksheets without a place for cells"
  | "hidden worksheets"
  | "hidden or grouped rows or columns"
  | "column widths outside the current editor range"
  | "row heights outside the current editor range"
  | "unsupported default row/column sizes or hidden default rows"
  | "vertical merged cells"
  | "complex frozen panes"
  | "rich text within cells"
  | "worksheet error kinds outside the supported set"
  | "number formats outside the supported format-code set"
  | "unsupported imported conditional formatting rules"
  | "unsupported imported validation rules"
  | "unsupported built-in workbook names"
  | "formula-defined or unsupported workbook names"
  | "invalid workbook names"
  // Formulas can't be calculated, or not saved.
  | "formulas outside the supported function set"
  | "shared, array, or dynamic-array formulas"
  | "formula syntax or named ranges that are not supported yet"
  | "calculations above the local calculation limit; saved cell values are shown";

/** Each is named once, in the order in which it was met. */
export type ImportIssues = Set<ImportIssue>;

export function importReason(issues: ImportIssues): string {
  if (issues.size === 0) return "";
  const features = [...issues].join("; ");
  return `This workbook contains ${features}. It stays read-only so those features remain intact.`;
}
