// Reads the number formats of cells from the styles part of a workbook.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  descendants,
  elements,
  type XmlDocument,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { builtinNumberFormatCode } from "../../../formats/builtin-codes";
import { formatFromCode, type NumberFormatFields } from "../../../formats/number-format";
import { isIntegerWithin } from "../../../model/checks";

export const lastFormatId = 65_535;

/**
 * The number format of each cell. Fails for a style or a code that the application does not
 * know. The lists of the styles part are gone through once, however many cells there are.
 */
export function cellNumberFormats(
  styles: XmlDocument | undefined,
): (cell: XmlElement | undefined) => NumberFormatFields {
  if (!styles) return () => ({ numberFormat: "general" });
  const records = elements(child(styles.root, NS.sheet, "cellXfs"));
  const codes = new Map<number, string>();
  for (const entry of descendants(styles.root, NS.sheet, "numFmt")) {
    const id = Number(attribute(entry, "", "numFmtId"));
    if (!codes.has(id)) codes.set(id, attribute(entry, "", "formatCode"));
  }
  return (cell) => {
    const record = records[Number(attribute(cell, "", "s"))];
    if (!record) throw new Error("Invalid worksheet number-format style.");
    const id = Number(attribute(record, "", "numFmtId"));
    if (!isIntegerWithin(id, 0, lastFormatId))
      throw new Error("Invalid worksheet number-format ID.");
    const code = codes.get(id) ?? builtinNumberFormatCode(id);
    if (!code) throw new Error("This native number format is not supported yet.");
    return formatFromCode(code);
  };
}
