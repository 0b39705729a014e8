// The tables of a worksheet. They keep a workbook read-only, but its totals may refer to them.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { parseOfficeXml } from "../../../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../../../core/office/relationships";
import { attribute } from "../../../../core/office/xml/xml-tree";
import { dataRange } from "../../../../formula/cell-address";
import { areaText } from "../../../../formula/cell-area";
import type { WorksheetTable } from "../../../model/analysis";

/** `part` is the worksheet's. */
export function sheetTables(files: OfficeFiles, part: string): WorksheetTable[] {
  return [...officeRelationships(files, part).values()]
    .filter(({ type, external }) => type.endsWith("/table") && !external)
    .flatMap(({ target }) => readTable(files.get(relationshipTarget(part, target))) ?? []);
}

function readTable(bytes: Uint8Array | undefined): WorksheetTable | undefined {
  try {
    const { root } = parseOfficeXml(bytes, "worksheet table");
    const { start, end } = dataRange(attribute(root, "", "ref"));
    const last = end.row - Number(attribute(root, "", "totalsRowCount")); // totals are no data
    if (attribute(root, "", "headerRowCount") === "0" || last <= start.row) return undefined;
    const ref = areaText({ start, end: { ...end, row: last } });
    return { name: attribute(root, "", "displayName"), ref };
  } catch {
    return undefined; // formulas that refer to it have no result then
  }
}
