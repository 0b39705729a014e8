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
import { mostCells } from "../../../../core/office/workbooks/open-workbook";
import { safeZezavavFormula } from "../../../../functions/formula-policy";
import { parseCellRef, rectangleBetween } from "../../../../formula/cell-address";
import { addresses, rangeCells } from "../../../../formula/cell-area";
import { relativeFormula } from "../../../../formula/rewriting/relative-formula";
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
  hasOldResults: boolean;
  readsShared: boolean; // where results are missing, every cell needs the formula that it shares
  hasRichText: boolean; // set when a text of several looks is met
  textLength: number; // of all cells so far
};

/** As they come. Their record is made when all are there, which takes less time. */
export class ImportedCells {
  readonly names = new Set<string>(); // of the elements in them, formulas and values aside
  readonly shared = new Map<string, { formula: string; address: string }>(); // as first written
  readonly filled = new Map<string, string>(); // array formulas, by the cells that they fill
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

  /** Notes the cells to which an array formula gives its values. */
  fill(range: string, formula: string): void {
    const [start, end = start] = range.split(":").map(parseCellRef);
    if (!start || !end) return;
    const area = rectangleBetween(start, end);
    // A file can name larger areas than it has cells.
    if (this.filled.size + rangeCells(area) > mostCells) return;
    for (const address of addresses(area)) this.filled.set(address, formula);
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
  const own = context.readsShared ? withOwnFormula(cell, address, found) : cell;
  found.add(address, row * gridColumns + col, readCell(own, context));
}

/** Some programs leave out the cells that an array formula fills, which isn't to say that they are empty. */
export function importFilledCells(found: ImportedCells, context: CellContext): void {
  if (found.filled.size === 0) return;
  const written = found.record();
  for (const address of found.filled.keys())
    if (!(address in written)) importCell(found, address, { style: "", type: "" }, context);
}

/** Of cells that share a formula or belong to an array, only the first one states it. */
function withOwnFormula(cell: CellMarkup, address: string, found: ImportedCells): CellMarkup {
  const { formula, sharedAs, fills } = cell;
  const { shared, filled } = found;
  if (fills && formula) found.fill(fills, formula);
  if (formula === undefined && filled.has(address))
    return { ...cell, formula: filled.get(address), sharedAs: "array" };
  if (sharedAs === undefined) return cell;
  if (formula) shared.set(sharedAs, { formula, address });
  const first = shared.get(sharedAs);
  return first
    ? { ...cell, formula: relativeFormula(first.formula, first.address, address) }
    : cell;
}

function isFormulaOrValue(node: XmlNode): boolean {
  return node.kind === "element" && (node.local === "v" || node.local === "f");
}

function readCell(cell: CellMarkup, context: CellContext): WorksheetCell {
  const { issues, look } = context;
  const stored = storedContent(cell, context);
  // A long text or formula that thousands of cells share is short in the file.
  context.textLength += stored.value.length + (cell.sharedAs ? stored.formula!.length : 0);
  if (context.textLength > limits.total) failOverLimits();
  const imported = importContent(cell, stored, context.hasOldResults);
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

function importContent(
  cell: CellMarkup,
  { value, type, formula }: StoredCell,
  hasOldResults: boolean,
): WorksheetCell {
  if (formula !== null) {
    // Programs that don't calculate write 0 for a result.
    const isMissing = (hasOldResults && Number(value) === 0) || isTypeAlone(cell);
    const result = isMissing ? {} : importValue(cell, value, type);
    const imported = result.type !== "text" || isCellText(value) ? result : {};
    // Where results are good, the cells that share a formula show what was saved.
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
export function isSafe(formula: string): boolean {
  try {
    safeZezavavFormula(formula);
    return true;
  } catch {
    return false;
  }
}
