// How texts and formulas are written into workbook parts.

import { encodeWorksheetText } from "../../../core/office/workbooks/worksheet-text";
import { escapeAttribute, escapeText } from "../../../core/office/xml/write-xml";
import { checkedTree } from "../../../functions/formula-policy";
import { writeOoxmlFormula, type OoxmlPlace } from "../../../formula/rewriting/ooxml-formula";

/** A text between the double quotes of an attribute. */
export function attributeText(text: string): string {
  return escapeAttribute(encodeWorksheetText(text));
}

/** A text between tags. */
export function elementText(text: string): string {
  return escapeText(encodeWorksheetText(text));
}

/** Whether a text, such as pasted markup, would grow to twice its length by escaping its signs. */
export function isMostlyMarkup(text: string): boolean {
  return text.length >= 500 && escapeText(text).length >= 2 * text.length;
}

/**
 * A formula as files hold it. Gives nothing for one that was left half-typed: other programs
 * guess what it means, or call the file damaged.
 */
export function fileFormula(formula: string, place: OoxmlPlace): string | undefined {
  try {
    checkedTree(formula);
  } catch {
    return undefined;
  }
  return writeOoxmlFormula(formula, place);
}

/** The same between tags. */
export function formulaText(formula: string, place: OoxmlPlace): string | undefined {
  const written = fileFormula(formula, place);
  return written === undefined ? undefined : elementText(written);
}

/** A colour of the model as files name it, with full opacity. */
export function argb(color: string): string {
  return `FF${color.slice(1)}`;
}

export function flag(value: unknown): "1" | "0" {
  return value ? "1" : "0";
}
