// The cells of an imported worksheet.

import { cellAddress, gridColumns } from "../../../../core/model/cell-address";
import { rememberEntryNames } from "../../../../core/model/entry-names";
import { isWellFormed } from "../../../../core/model/text/unicode";
import { failOverLimits, limits } from "../../../../core/office/limits";
import {
  type CellMarkup,
  type SheetContext,
  storedContent,
  type StoredCell,
} from "../../../../core/office/workbooks/sheet-cells";
import type { XmlElement, XmlNode } from "../../../../core/office/xml/xml-tree";
import { safeZezavavFormula } from "../../../../functions/formula-policy";
import { isWorksheetError } from "../../../../formula/values/worksheet-error-codes";
import { isPlainText } from "../../../model/checks";
import type { WorksheetCell } from "../../../model/workbook-model";
import { formulaFromFile } from "../formula-from-file";
import type { ImportIssues } from "../issues/import-issues";
import { elementNames } from "../issues/worksheet-objects";
import type { CellLook } from "./cell-look";

export type CellContext = SheetContext & {
  look: (style: string) => CellLook;
  issues: ImportIssues;
  hasRichText: boolean; // set when a text of several looks is met
  textLength: number; // of all cells so far
};

/** As they come. Their record is made when all are there, which takes less time. */
export class ImportedCells {
  readonly names = new Set<string>(); // of the elements in them, formulas and values aside
  readonly #addresses: string[] = [];
  readonly #records: WorksheetCell[] = [];
  #last = 0; // place of the latest cell, counted row by row
  #isInOrder = true; // then none came twice

  /** Worksheets often use the same places, and a text that is a key already is found at once. */
  constructor(private readonly usual: readonly string[]) {}

  add(address: string, place: number, record: WorksheetCell): void {
    const usual = this.usual[this.#addresses.length];
    this.#addresses.push(usual === address ? usual : address);
    this.#records.push(record);
    if (place <= this.#last) this.#isInOrder = false;
    this.#last = place;
  }

  /** Of cells that came twice, the later ones. */
  record(): Record<string, WorksheetCell> {
    const cells: Record<string, WorksheetCell> = {};
    for (let at = 0; at < this.#addresses.length; at++)
      cells[this.#addresses[at]!] = this.#records[at]!;
    if (this.#isInOrder) rememberEntryNames(cells, this.#addresses, this.#records);
    return cells;
  }
}

/** Fails for an address that is none, before it becomes a key. */
export function importCell(
  found: ImportedCells,
  address: string,
  cell: CellMarkup,
  context: CellContext,
  element?: XmlElement,
): void {
  const { row, col } = cellAddress(address);
  if (element && !element.children.every(isFormulaOrValue)) elementNames(element, found.names);
  found.add(address, row * gridColumns + col, readCell(cell, context));
}

function isFormulaOrValue(node: XmlNode): boolean {
  return node.kind === "element" && (node.local === "v" || node.local === "f");
}

function readCell(cell: CellMarkup, context: CellContext): WorksheetCell {
  const { issues, look } = context;
  const stored = storedContent(cell, context);
  // A long text that thousands of cells share is short in the file.
  context.textLength += stored.value.length;
  if (context.textLength > limits.total) failOverLimits();
  const imported = importContent(cell, stored);
  if (stored.formula && !isSafe(stored.formula))
    issues.add("formulas outside the supported function set");
  if (imported.type === "text" && cell.type === "e")
    issues.add("worksheet error kinds outside the supported set");
  const { format, hasKnownNumberFormat } = look(cell.style);
  if (format) imported.format = format;
  if (!hasKnownNumberFormat) issues.add("number formats outside the supported format-code set");
  if (cell.isShared) issues.add("shared, array, or dynamic-array formulas");
  return imported;
}

function importContent(cell: CellMarkup, { value, type, formula }: StoredCell): WorksheetCell {
  if (formula !== null) {
    const result = isTypeAlone(cell) ? {} : importValue(cell, value, type);
    const imported = result.type !== "text" || isCellText(value) ? result : {};
    // Of cells that share a formula, only the first one states it. The others show what was saved.
    if (formula !== "") imported.formula = formulaFromFile(formula);
    return imported;
  }
  const isEmpty = value === "" && cell.value === undefined && !cell.inline;
  return isEmpty ? {} : importValue(cell, value, type);
}

/** Some programs note that a formula gives a text or an error, and leave it out. */
function isTypeAlone({ type, value, inline }: CellMarkup): boolean {
  return (type === "e" || type === "str") && value === undefined && !inline;
}

/**
 * Formulas may cut an emoji in two, which no model can hold. Such a result is left out: the
 * formula gives it again.
 */
function isCellText(value: string): boolean {
  return isPlainText(value) && isWellFormed(value);
}

function importValue(cell: CellMarkup, value: string, type: StoredCell["type"]): WorksheetCell {
  switch (type) {
    case "boolean":
      return { value: value === "1" || value === "true", type };
    case "number":
      return Number.isFinite(Number(value))
        ? { value: typedNumber(value), type }
        : { value, type: "text" };
    case "text": {
      const isError = isWorksheetError(value) && cell.type === "e";
      return { value, type: isError ? "error" : type };
    }
  }
}

const mostTyped = 16; // digits and point, of numbers as people type them

/** Some programs store 1.1 as 1.1000000000000001, which is the same number. */
function typedNumber(stored: string): string {
  return stored.length > mostTyped ? String(Number(stored)) : stored;
}

/** Whether it has only functions that are known here, and nothing from outside. */
function isSafe(formula: string): boolean {
  try {
    safeZezavavFormula(formula);
    return true;
  } catch {
    return false;
  }
}
