// Writes formulas into the cells of a foreign package.

import { NS } from "../../../core/office/office-xml";
import { encodeWorksheetText } from "../../../core/office/workbooks/worksheet-text";
import { attribute, child, textContent, type XmlElement } from "../../../core/office/xml/xml-tree";
import type { WorksheetEngine } from "../../../formula/types";
import { isSameNumber } from "../../../formula/values/same-number";
import type { WorksheetModel } from "../../model/workbook-model";
import { formulaResult, type CellContent, type ResultRoom } from "../formula-result";
import { fileFormula } from "../own/worksheet-markup";
import { setContent } from "./cell-content";

/** What all cells of one save share. */
export type Calculation = ResultRoom & {
  sheets: readonly WorksheetModel[];
  engine: WorksheetEngine;
};

type Place = { sheet: string; cell: string };

/**
 * Writes a formula into its cell. `isSame` tells that the package has it already: then its
 * element stays, and the answer is whether anything had to be changed.
 */
export function patchFormula(
  cell: XmlElement,
  formula: string,
  place: Place,
  calculation: Calculation,
  isSame: boolean,
): boolean {
  // A table may have other cells now than those that the package names.
  const present = isSame && !formula.includes("[") ? child(cell, NS.sheet, "f") : undefined;
  const { sheets, engine } = calculation;
  // The package has none of the model's tables, so their addresses stand for them.
  const written = present ?? fileFormula(formula, { ...place, sheets, isRule: true });
  if (written === undefined) {
    if (!isSame) setContent(cell, { type: "inlineStr", value: formula });
    return !isSame;
  }
  const result = formulaResult(engine.forSheet(place.sheet), formula, place.cell, calculation);
  if (present && showsContent(cell, result)) return false;
  setContent(cell, result, written);
  return true;
}

/** Whether the element already shows a value. */
function showsContent(cell: XmlElement, content: CellContent): boolean {
  const stored = child(cell, NS.sheet, "v");
  const type = attribute(cell, "", "t").replace(/^n$/, "");
  return stored !== undefined && isSameResult({ type, value: textContent(stored) }, content);
}

/** Programs keep 15 digits, some of them more. */
export function isSameResult(stored: Required<CellContent>, { type, value }: CellContent): boolean {
  if (stored.type !== type || value === undefined) return false;
  if (stored.value === encodeWorksheetText(value)) return true;
  return type === "" && stored.value !== "" && isSameNumber(Number(stored.value), Number(value));
}
