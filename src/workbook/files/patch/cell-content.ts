// What a cell's element says of its value.

import { isBlankCell } from "../../../calculation/cell-content";
import { NS } from "../../../core/office/office-xml";
import { encodeWorksheetText } from "../../../core/office/workbooks/worksheet-text";
import {
  createElement,
  removeAttribute,
  setAttribute,
  setChildren,
  xmlNamespace,
  type XmlElement,
  type XmlNode,
} from "../../../core/office/xml/xml-tree";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { isNumberText } from "../../model/number-text";
import type { WorksheetCell } from "../../model/workbook-model";
import type { CellContent } from "../formula-result";
import { flag, isMostlyMarkup } from "../own/worksheet-markup";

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
