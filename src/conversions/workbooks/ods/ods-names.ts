// Defined names in OpenDocument spreadsheets. Those of a single worksheet stand inside its table.

import {
  attribute,
  givenAttribute,
  isElement,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { escapeAttribute } from "../../../core/office/xml/write-xml";
import { cellName, parseCellRef, type CellPosition } from "../../../formula/cell-address";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { namePlace, saysPlace } from "../cells/refusal-place";
import type { ConvertedNameRecord } from "../grid-workbook";
import { isBuiltInName } from "../names/converted-workbook-names";
import { checkNameCount, failOverName, storedName, writtenName } from "../names/relative-names";
import { ods } from "./open-document";
import {
  openFormulaRangeToA1,
  readOpenFormula,
  referencePart,
} from "./open-formula/read-open-formula";
import { quoted, writeOpenFormula } from "./open-formula/write-open-formula";

/** `sheets` are the names of all tables in the document's order. */
export function readOdsNames(
  elements: readonly XmlElement[],
  sheets: readonly string[],
): ConvertedNameRecord[] {
  checkNameCount(elements.length);
  return elements.flatMap((element) => {
    const name = attribute(element, ods.table, "name");
    if (isBuiltInName(name)) return [];
    const scope = scopeOf(element);
    const formula = saysPlace(
      () => namePlace(name),
      () => storedName(nameFormula(element), baseCell(element)),
    );
    return {
      Name: name,
      Ref: formula.slice(1),
      ...(scope !== undefined && { Sheet: sheets.indexOf(scope) }),
    };
  });
}

/** The worksheet that an element belongs to. */
function scopeOf(element: XmlElement): string | undefined {
  for (let { parent } = element; parent; { parent } = parent)
    if (isElement(parent, ods.table, "table")) return attribute(parent, ods.table, "name");
  return undefined;
}

function nameFormula(element: XmlElement): string {
  if (element.local === "named-range")
    return `=${openFormulaRangeToA1(attribute(element, ods.table, "cell-range-address"), "!")}`;
  const expression = attribute(element, ods.table, "expression");
  // Some programs leave out how the expression is written. There is one way only.
  return readOpenFormula(/^\w+:=/.test(expression) ? expression : `of:=${expression}`, "!");
}

/** Relative references are seen from there. */
function baseCell(element: XmlElement): CellPosition {
  const address = givenAttribute(element, ods.table, "base-cell-address");
  const cell = address && referencePart(address).cell.replaceAll("$", "");
  return (cell && parseCellRef(cell)) || { row: 0, col: 0 };
}

/** The element with all names of one worksheet, or of the whole workbook when `scope` is absent. */
export function writtenNames(
  records: readonly ConvertedNameRecord[],
  model: WorkbookModel,
  scope?: number,
): string {
  const own = records.filter(({ Sheet }) => Sheet === scope);
  if (own.length === 0) return "";
  const sheet = model.sheets[scope ?? 0]!.name;
  const elements = own.map(({ Name, Ref, Comment, Hidden }) => {
    if (Comment !== undefined) failOverName("comments");
    if (Hidden) failOverName("visibility");
    const { formula, from } = writtenName(`=${Ref}`);
    const expression = saysPlace(
      () => namePlace(Name),
      () => writeOpenFormula(formula, { model, sheet, nameDefinition: true }),
    );
    const base = `$${quoted(sheet)}.${cellName(from.row, from.col).replace(/([A-Z]+)/, "$$$1$$")}`;
    return (
      `<table:named-expression table:name="${escapeAttribute(Name)}"` +
      ` table:base-cell-address="${escapeAttribute(base)}"` +
      ` table:expression="${escapeAttribute(expression)}"/>`
    );
  });
  return `<table:named-expressions>${elements.join("")}</table:named-expressions>`;
}
