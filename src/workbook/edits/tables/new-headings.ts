// New columns inside a table get headings: no table column can do without.

import { cellName, dataRange } from "../../../formula/cell-address";
import { nameKey } from "../../../formula/identifiers";
import type { AxisEdit } from "../../../formula/rewriting/moved-range";
import { headingText } from "../../../formula/table-references";
import type { WorksheetModel } from "../../model/workbook-model";

type Cells = WorksheetModel["cells"];

/** `cells` are the moved ones, `sheet` is as it was before. */
export function withTableHeadings(cells: Cells, sheet: WorksheetModel, edit: AxisEdit): Cells {
  const headings: Cells = {};
  for (const { ref } of edit.axis === "column" ? (sheet.tables ?? []) : []) {
    const { start, end } = dataRange(ref);
    const taken = new Set<string>();
    for (let col = start.col; col <= end.col; col++)
      taken.add(nameKey(headingText(sheet, start.row, col)));

    for (const { kind, at, count } of edit.changes)
      if (kind === "insert" && at > start.col && at <= end.col)
        for (let col = at; col < at + count; col++) {
          const value = freeHeading(taken);
          taken.add(nameKey(value));
          headings[cellName(start.row, col)] = { value, type: "text" };
        }
  }
  return Object.keys(headings).length > 0 ? { ...cells, ...headings } : cells;
}

function freeHeading(taken: ReadonlySet<string>): string {
  let number = 1;
  while (taken.has(`column${number}`)) number++;
  return `Column${number}`;
}
