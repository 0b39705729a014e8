// Writes the edits of one worksheet into its part. Elements and attributes that no edit
// reaches stay as they are.

import { cellAddress } from "../../../core/model/cell-address";
import { entryNames } from "../../../core/model/entry-names";
import { sameValue } from "../../../core/model/same-value";
import { NS } from "../../../core/office/office-xml";
import { mostCells } from "../../../core/office/workbooks/open-workbook";
import {
  attribute,
  child,
  childrenNamed,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { isOn } from "../native-attributes";
import { plainContent, setContent } from "./cell-content";
import { patchFormula, type Calculation } from "./cell-formula";
import type { ChangedStyles } from "./changed-styles";
import { patchColumnWidths } from "./column-widths";
import {
  patchDefaultSizes,
  patchDimension,
  patchFrozenRow,
  patchMerges,
  patchRowHeights,
} from "./sheet-layout";
import { SheetRows } from "./sheet-rows";
import { patchImportedValidationFormulas } from "./validation-formulas";

export type Saving = {
  styles: ChangedStyles;
  calculation: Calculation;
  isAsImported: boolean; // the package still has the results that the imported model has
};

/** Everything but the print settings, which the workbook part shares. */
export function patchWorksheet(
  document: XmlDocument,
  before: WorksheetModel,
  after: WorksheetModel,
  saving: Saving,
): void {
  const { root } = document;
  patchImportedValidationFormulas(document, before, after);
  const rows = new SheetRows(root);
  patchCells(root, rows, { before, after, addresses: addressesOf(before, after) }, saving);
  patchDefaultSizes(root, before, after);
  patchRowHeights(rows, before.rowHeights, after.rowHeights);
  patchColumnWidths(root, before.columnWidths || {}, after.columnWidths || {});
  patchMerges(root, before, after);
  patchFrozenRow(root, before, after);
  // Our own readers count the elements, also of cells that were emptied.
  if (rows.cells.size > mostCells) rows.removeCells((address) => !(address in after.cells));
  rows.placeAdditions();
  patchDimension(root, rows);
}

/**
 * Brings the values of formulas up to date in a worksheet that is otherwise as it was.
 * Tells whether any of them was another.
 */
export function patchResults(
  { root }: XmlDocument,
  { name: sheet, cells }: WorksheetModel,
  { calculation }: Saving,
): boolean {
  const elements = new SheetRows(root).cells;
  let isChanged = false;
  for (const [address, { formula }] of Object.entries(cells)) {
    const cell = formula && elements.get(address);
    const place = { sheet, cell: address };
    if (cell && patchFormula(cell, formula, place, calculation, true)) isChanged = true;
  }
  return isChanged;
}

// --- Cells ------------------------------------------------------------------

type CellEdits = {
  before: WorksheetModel;
  after: WorksheetModel;
  addresses: readonly string[]; // of the cells to look at
};

/**
 * Writes the edits of a worksheet in which nothing but these cells can differ. It needs no
 * other rows than theirs. Tells whether anything had to be changed.
 */
export function patchSomeCells(worksheet: XmlElement, edits: CellEdits, saving: Saving): boolean {
  const rows = new SheetRows(worksheet);
  const isChanged = patchCells(worksheet, rows, edits, saving);
  rows.placeAdditions();
  return isChanged;
}

/** Of all cells that a worksheet had or has. */
export function addressesOf(before: WorksheetModel, after: WorksheetModel): readonly string[] {
  const known = entryNames(before.cells);
  if (before.cells === after.cells) return known;
  const added = entryNames(after.cells).filter((address) => !(address in before.cells));
  return added.length > 0 ? [...known, ...added] : known;
}

const emptied: WorksheetCell = { value: "" };

function patchCells(
  worksheet: XmlElement,
  rows: SheetRows,
  { before, after, addresses }: CellEdits,
  { styles, calculation }: Saving,
): boolean {
  const lookOfPlace = emptyLooks(worksheet, rows);
  let isChanged = false;
  for (const address of addresses) {
    const old = before.cells[address];
    const cell = after.cells[address] ?? emptied;
    if (!cell.formula && sameValue(old, cell)) continue;
    const present = rows.cells.get(address);
    const element = present ?? rows.addCell(address);
    if (!present) styles.inherit(element, lookOfPlace(address));
    if (!(address in after.cells) && old?.format) styles.vacate(element, lookOfPlace(address));
    else if (!sameValue(old?.format, cell.format)) styles.change(element, old?.format, cell.format);

    const { formula } = cell;
    if (formula) {
      const place = { sheet: after.name, cell: address };
      const isSame = formula === old?.formula;
      if (patchFormula(element, formula, place, calculation, isSame)) isChanged = true;
    } else if (!hasSameValue(old, cell)) setContent(element, plainContent(cell));
    if (!sameValue(old, cell)) isChanged = true;
  }
  return isChanged;
}

function hasSameValue(old: WorksheetCell | undefined, cell: WorksheetCell): boolean {
  const value = ({ value, type, formula }: WorksheetCell = {}) => [value, type, formula || ""];
  return sameValue(value(old), value(cell));
}

/** The style that a cell without an element has: that of its row, or else of its column. */
function emptyLooks(worksheet: XmlElement, rows: SheetRows): (address: string) => string {
  const columns = childrenNamed(child(worksheet, NS.sheet, "cols"), NS.sheet, "col")
    .filter((column) => attribute(column, "", "style"))
    .map((column) => ({
      first: Number(attribute(column, "", "min")),
      last: Number(attribute(column, "", "max")),
      style: attribute(column, "", "style"),
    }));
  return (address) => {
    const { row: number, col } = cellAddress(address);
    const row = rows.row(number);
    if (isOn(row, "customFormat")) return attribute(row, "", "s");
    return columns.find(({ first, last }) => first <= col && col <= last)?.style ?? "";
  };
}
