// Amounts and dates that are texts, which sums leave out: what to say of such a cell, and of a
// formula that reads others.

import { addresses } from "../../../../formula/cell-area";
import { calculatedTree } from "../../../../formula/formula-tree";
import { isSameName } from "../../../../formula/identifiers";
import { Refusal } from "../../../../formula/refusal";
import type { Argument, WorkbookEngine } from "../../../../formula/types";
import { isWorksheetErrorText } from "../../../../formula/values/worksheet-errors";
import { worksheetNumberText } from "../../../../formula/values/worksheet-values";
import { sheetPrefix } from "../../../../functions/lookup/address-function";
import { numberReferences } from "../../../../functions/numbers/number-references";
import { type WrittenValue, writtenValue } from "../../../../functions/text/written-values";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../../workbook/model/workbook-model";

/** Empty for texts that are no amounts. */
export function textAmountReason(text: string): string {
  const written = writtenValue(text);
  return written ? `This is text, which sums leave out. Type ${asTyped(written)}.` : "";
}

function asTyped(written: WrittenValue): string {
  switch (written.kind) {
    case "amount":
      return `${worksheetNumberText(written.number)} instead`;
    case "time":
      return `${worksheetNumberText(written.hours)} for the hours`;
    case "date":
      return `=DATE(${written.year},${written.month},${written.day}) and choose the format Date`;
    case "unclear date":
      return "the date as in =DATE(2024,12,31) and choose the format Date";
  }
}

/** The cell of a formula, and a calculator for it. */
type Place = {
  model: WorkbookModel;
  sheet: WorksheetModel;
  address: string;
  engine: WorkbookEngine;
};

/** Empty for a formula that reads no amount in vain. */
export function leftOutReason(place: Place, formula: string): string {
  const tree = readableTree(formula);
  if (!tree) return "";
  const { added, operands } = numberReferences(tree);
  const leftOut = textAmounts(place, added);
  if (leftOut.length === 1) return `${leftOut[0]} is text, and this formula leaves it out.`;
  if (leftOut.length > 1) return `${named(leftOut)} are texts, and this formula leaves them out.`;
  if (!isWorksheetErrorText(place.engine.evaluate(formula, place.address))) return "";
  const texts = textAmounts(place, operands);
  if (texts.length === 0) return "";
  return `This formula can't calculate with ${named(texts)}, which ${texts.length === 1 ? "is text" : "are texts"}.`;
}

/** None for a formula that can't be read, of which its own error tells. */
function readableTree(formula: string) {
  try {
    return calculatedTree(formula);
  } catch (failure) {
    if (failure instanceof Refusal) return undefined;
    throw failure;
  }
}

const mostNamed = 3; // cells

function named(cells: readonly string[]): string {
  const others = cells.length - mostNamed;
  if (others > 0) return `${cells.slice(0, mostNamed).join(", ")} and ${others} more`;
  return cells.join(", ").replace(/, ([^,]*)$/, " and $1");
}

/** The cells behind the references that hold an amount as a text. */
function textAmounts(place: Place, references: readonly Argument[]): string[] {
  const found = new Set<string>();
  for (const reference of references) {
    const area = locationOf(place, reference);
    const sheet = area && place.model.sheets.find(({ name }) => isSameName(name, area.sheet));
    if (!sheet) continue;
    const engine = place.engine.forSheet(sheet.name);
    for (const address of addresses(area)) {
      const cell = sheet.cells[address];
      const text = cell && textIn(cell, address, engine);
      if (text && writtenValue(text))
        found.add(sheet === place.sheet ? address : sheetPrefix(sheet.name) + address);
    }
  }
  return [...found];
}

/** None for a reference that leads nowhere, of which the formula's own error tells. */
function locationOf({ engine, address }: Place, reference: Argument) {
  try {
    return engine.referenceLocation(reference, address);
  } catch {
    return undefined;
  }
}

function textIn(cell: WorksheetCell, address: string, engine: WorkbookEngine) {
  const value = cell.formula ? engine.evaluateForDisplay(cell.formula, address) : cell.value;
  const isText = cell.formula || cell.type === undefined || cell.type === "text";
  return isText && typeof value === "string" ? value : undefined;
}
