// What a cell's element says of its value: as files hold it, with the value that a
// formula has now.

import { encodeWorksheetText } from "../../../core/office/edit/worksheet-text";
import { NS } from "../../../core/office/office-xml";
import { escapeText } from "../../../core/office/write-xml";
import {
  attribute,
  child,
  createElement,
  removeAttribute,
  setAttribute,
  setChildren,
  textContent,
  xmlNamespace,
  type XmlElement,
  type XmlNode,
} from "../../../core/office/xml-tree";
import { isBlankCell } from "../../../formula/calculation/cell-content";
import { xlsbFormulaAst } from "../../../formula/formula-tree";
import { writeOoxmlFormula } from "../../../formula/ooxml-formula";
import type { FormulaValue, WorkbookEngine } from "../../../formula/types";
import { isWorksheetError } from "../../../functions/worksheet-error-codes";
import { isNumberText } from "../../model/number-text";
import type { WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { flag } from "../own/worksheet-markup";

/** `type` is that of the `t` attribute, empty for numbers and for cells without a value. */
export type CellContent = { type: string; value?: string };

/** What all cells of one save share. */
export type Calculation = {
  sheets: readonly WorksheetModel[];
  engine: WorkbookEngine;
  /**
   * Bytes left for texts that formulas give. A short formula can give a very long text,
   * and a file must not grow too large for what programs calculate anyway.
   */
  roomForResults: number;
};

/** Of a cell without a formula. */
export function plainContent(cell: WorksheetCell): CellContent {
  const { type, value = "" } = cell;
  const text = String(value);
  if (text === "" || isBlankCell(cell)) return { type: "" };
  if (type === "boolean" || typeof value === "boolean")
    return { type: "b", value: flag(text === "true" || text === "1") };
  if (type === "error") {
    if (!isWorksheetError(value)) throw new Error("Unsupported worksheet error value.");
    return { type: "e", value };
  }
  const isPlain = isNumberText(text);
  const isNumber = typeof value === "number" || type === "number" || (type !== "text" && isPlain);
  if (isNumber && text.trim() !== "" && Number.isFinite(Number(text)))
    return { type: "", value: isPlain ? text : String(Number(text)) };
  return { type: "inlineStr", value: text };
}

/** The result of a formula. */
export function resultContent(
  formula: string,
  { sheet, cell }: { sheet: string; cell: string },
  calculation: Calculation,
): CellContent {
  const { value, error } = calculation.engine.forSheet(sheet).evaluateResult(formula, cell);
  if (Number.isFinite(value)) return { type: "", value: String(value) };
  if (typeof value === "boolean") return { type: "b", value: flag(value) };
  if (error && isWorksheetError(value)) return { type: "e", value };
  return textResult(value, calculation);
}

function textResult(value: FormulaValue, calculation: Calculation): CellContent {
  const text = String(value);
  const size = Buffer.byteLength(text);
  if (size > calculation.roomForResults) return { type: "" };
  calculation.roomForResults -= size;
  return { type: "str", value: text };
}

/**
 * Nothing for one that was left half-typed: other programs guess what it means, or call
 * the file damaged.
 */
export function fileFormula(
  formula: string,
  place: { sheet: string; cell: string },
  { sheets }: Calculation,
): string | undefined {
  try {
    xlsbFormulaAst(formula);
  } catch {
    return undefined;
  }
  // The package has none of the model's tables, so their addresses stand for them.
  return writeOoxmlFormula(formula, { ...place, sheets, isRule: true });
}

/** Whether the element already shows a value. Programs keep 15 digits, some of them more. */
export function showsContent(cell: XmlElement, { type, value }: CellContent): boolean {
  const stored = child(cell, NS.sheet, "v");
  const storedType = attribute(cell, "", "t").replace(/^n$/, "");
  if (storedType !== type || !stored || value === undefined) return false;
  const text = textContent(stored);
  if (text === encodeWorksheetText(value)) return true;
  return (
    type === "" && text !== "" && Number(text).toPrecision(15) === Number(value).toPrecision(15)
  );
}

const content = ["f", "v", "is"];

/** Replaces formula and value. A formula that is already there as an element can be kept. */
export function setContent(
  cell: XmlElement,
  { type, value }: CellContent,
  formula?: string | XmlElement,
): void {
  const isContent = (node: XmlNode) =>
    node.kind === "element" && node.namespace === NS.sheet && content.includes(node.local);
  const others = cell.children.filter((node) => !isContent(node));
  const fresh: XmlElement[] = [];
  if (formula !== undefined)
    fresh.push(typeof formula === "string" ? withText("f", formula) : formula);
  if (value !== undefined)
    fresh.push(type === "inlineStr" ? inlineText(value) : withText("v", value));
  setChildren(cell, [...fresh, ...others]);
  if (type) setAttribute(cell, "", "t", type);
  else removeAttribute(cell, "", "t");
  // They describe the value that stood here.
  removeAttribute(cell, "", "vm");
  removeAttribute(cell, "", "cm");
}

function inlineText(text: string): XmlElement {
  const plain = withText("t", text);
  setAttribute(plain, xmlNamespace, "xml:space", "preserve");
  return createElement(NS.sheet, "is", {}, [plain]);
}

function withText(name: string, text: string): XmlElement {
  const encoded = encodeWorksheetText(text);
  return createElement(NS.sheet, name, {}, [
    isMostlyMarkup(encoded) ? { kind: "cdata", text: encoded, parent: undefined } : encoded,
  ]);
}

/** Such a text would grow to several times its length if each of its signs were escaped. */
function isMostlyMarkup(text: string): boolean {
  return text.length >= 1_000 && escapeText(text).length >= 2 * text.length;
}
