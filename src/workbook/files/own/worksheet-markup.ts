// How texts and formulas are written into workbook parts.

import { encodeWorksheetText } from "../../../core/office/edit/worksheet-text";
import { escapeAttribute, escapeText } from "../../../core/office/write-xml";
import { xlsbFormulaAst } from "../../../formula/formula-tree";
import { writeOoxmlFormula, type OoxmlPlace } from "../../../formula/ooxml-formula";

/** A text between the double quotes of an attribute. */
export function attributeText(text: string): string {
  return escapeAttribute(encodeWorksheetText(text));
}

/** A text between tags. */
export function elementText(text: string): string {
  return escapeText(encodeWorksheetText(text));
}

/**
 * A formula between tags. Gives nothing for one that was left half-typed: other programs
 * guess what it means, or call the file damaged.
 */
export function formulaText(formula: string, place: OoxmlPlace): string | undefined {
  try {
    xlsbFormulaAst(formula);
  } catch {
    return undefined;
  }
  return elementText(writeOoxmlFormula(formula, place));
}

/** A colour of the model as files name it, with full opacity. */
export function argb(color: string): string {
  return `FF${color.slice(1)}`;
}

export function flag(value: unknown): "1" | "0" {
  return value ? "1" : "0";
}
