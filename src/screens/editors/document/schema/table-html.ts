// How a table's format shows: as styles on the page, and as data for copies.

import type { Node } from "@tiptap/pm/model";
import type { TableAttributes, TableNode } from "../../../../documents/model/rich-document";
import { documentTableColumnPercentages } from "../../../../documents/tables/column-widths";
import { documentTableCss } from "../../../../documents/tables/table-style";
import { toRecord } from "../model/records";

export const formatNames = [
  "wordTableBorderMode",
  "wordTableAutoFit",
  "wordTableWidth",
  "wordTableGrid",
  "wordTableMargins",
] as const satisfies (keyof TableAttributes)[];

export function tableHtml({ attrs }: Node): Record<string, string> {
  const set = formatNames.filter((name) => attrs[name] != null);
  const format = Object.fromEntries(set.map((name) => [name, attrs[name]]));
  return { style: documentTableCss(attrs), "data-tamwick-table": JSON.stringify(format) };
}

/** Column widths in percent, or nothing where the table has no grid that fits it. */
export function columnPercentages(table: Node): number[] {
  if (!table.attrs.wordTableGrid) return [];
  try {
    return documentTableColumnPercentages(toRecord(table) as TableNode) ?? [];
  } catch {
    return []; // while the table is being repaired
  }
}
