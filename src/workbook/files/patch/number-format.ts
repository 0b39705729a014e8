// Writes number formats into the styles part of a package that was made elsewhere.

import { NS, setChild } from "../../../core/office/office-xml";
import {
  append,
  attribute,
  childrenNamed,
  createElement,
  elements,
  setAttribute,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { builtinNumberFormats, validateNumberFormat } from "../../formats/number-format";
import { firstCustomId, mostCustomFormats } from "../../formats/number-format-registry";
import { isIntegerWithin } from "../../model/checks";
import type { CellFormat } from "../../model/workbook-model";
import { lastFormatId } from "../import/sheet/number-format";

/** Gives a cell format record the number format of `format`, and returns its id. */
export function applyCellNumberFormat(
  styles: XmlDocument,
  record: XmlElement,
  format: CellFormat,
): number {
  const { numberFormat, formatCode } = validateNumberFormat(format);
  const id =
    numberFormat === "custom"
      ? customFormatId(styles.root, formatCode!)
      : builtinNumberFormats[numberFormat || "general"];
  setAttribute(record, "", "numFmtId", id);
  setAttribute(record, "", "applyNumberFormat", "1");
  return id;
}

function customFormatId(styles: XmlElement, code: string): number {
  const list = setChild(styles, NS.sheet, "numFmts", {}, styles.children[0]);
  const entries = childrenNamed(list, NS.sheet, "numFmt");
  const idOf = (entry: XmlElement) => Number(attribute(entry, "", "numFmtId"));
  const known = entries.find((entry) => attribute(entry, "", "formatCode") === code);
  const id = known
    ? idOf(known)
    : entries.reduce((next, entry) => Math.max(next, idOf(entry) + 1), firstCustomId);
  if (!isIntegerWithin(id, 0, lastFormatId) || (!known && entries.length >= mostCustomFormats))
    throw new Error("Workbook has too many custom number formats.");
  if (!known) append(list, createElement(NS.sheet, "numFmt", { numFmtId: id, formatCode: code }));
  setAttribute(list, "", "count", elements(list).length);
  return id;
}
