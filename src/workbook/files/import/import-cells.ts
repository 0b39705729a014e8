// The cells of an imported worksheet.

import { cellAddress } from "../../../core/model/cell-address";
import {
  type SheetContext,
  storedCell,
  type StoredCell,
} from "../../../core/office/edit/sheet-cells";
import { NS } from "../../../core/office/office-xml";
import { attribute, child, givenAttribute, type XmlElement } from "../../../core/office/xml-tree";
import { safeZezavavFormula } from "../../../formula/formula-policy";
import { isWorksheetError } from "../../../functions/worksheet-error-codes";
import type { WorksheetCell } from "../../model/workbook-model";
import type { CellLook } from "./cell-look";
import { formulaFromFile } from "./formula-from-file";
import type { ImportIssues } from "./import-issues";

export type CellContext = SheetContext & {
  look: (cell: XmlElement) => CellLook;
  issues: ImportIssues;
  hasRichText: boolean; // set when a text of several looks is met
};

/** Fails for an address that is none, before it becomes a key. */
export function importCells(
  cells: ReadonlyMap<string, XmlElement>,
  context: CellContext,
): Record<string, WorksheetCell> {
  const imported: Record<string, WorksheetCell> = {};
  for (const [address, cell] of cells) {
    cellAddress(address);
    imported[address] = importCell(cell, context);
  }
  return imported;
}

function importCell(cell: XmlElement, context: CellContext): WorksheetCell {
  const { issues, look } = context;
  const stored = storedCell(cell, context);
  const imported = content(cell, stored);
  if (stored.formula && !isSafe(stored.formula))
    issues.add("formulas outside the supported function set");
  if (attribute(cell, "", "t") === "e" && imported.type !== "error")
    issues.add("worksheet error kinds outside the supported set");
  const { format, hasKnownNumberFormat } = look(cell);
  if (format) imported.format = format;
  if (!hasKnownNumberFormat) issues.add("number formats outside the supported format-code set");
  if (givenAttribute(child(cell, NS.sheet, "f"), "", "t") !== undefined)
    issues.add("shared, array, or dynamic-array formulas");
  return imported;
}

function content(cell: XmlElement, { value, type, formula }: StoredCell): WorksheetCell {
  const hasValue = child(cell, NS.sheet, "v") ?? child(cell, NS.sheet, "is");
  if (formula === null && !hasValue) return {};
  const imported: WorksheetCell = { value, type };
  if (type === "boolean") imported.value = value === "1" || value === "true";
  else if (attribute(cell, "", "t") === "e" && isWorksheetError(value)) imported.type = "error";
  else if (type === "number" && !Number.isFinite(Number(value))) imported.type = "text";
  // The cells that share a formula leave it out. They show what was saved.
  if (formula) imported.formula = formulaFromFile(formula);
  return imported;
}

function isSafe(formula: string): boolean {
  try {
    safeZezavavFormula(formula);
    return true;
  } catch {
    return false;
  }
}
