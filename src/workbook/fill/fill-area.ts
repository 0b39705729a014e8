// The cells that a fill may change. Whatever a fill could tear apart, such as merged
// cells, tables or notes, refuses it before anything has changed.

import { addresses, rangeCells, rangesOverlap } from "../../formula/cell-area";
import { type CellRectangle, dataRange } from "../../formula/cell-address";
import { hidesRows } from "../edits/selection/hides-rows";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../model/workbook-model";

const mostCells = 20_000;

type FillArea = {
  area: CellRectangle;
  sheet: WorksheetModel; // of the given model: only to read
  count: number; // of the area's cells
};

/** What every fill can tell its caller: each cell, just before it is written. */
export type FillProgress = { onCell?: () => void };

export function worksheetFillArea(model: WorkbookModel, index: number, ref: string): FillArea {
  const sheet: WorksheetModel | undefined = model.sheets[index];
  if (!sheet) throw new Error("Choose a worksheet to fill.");
  const area = dataRange(ref);
  const count = rangeCells(area);
  if (count > mostCells) throw new Error("Fill range exceeds 20,000 cells.");
  // Beside the filter, too, a fill would replace cells that nobody sees.
  if (
    sheet.autoFilter &&
    (rangesOverlap(area, dataRange(sheet.autoFilter.ref)) || hidesRows(model, sheet, area))
  )
    throw new Error("Filling filtered ranges is not implemented yet.");
  if (protectedRanges(sheet).some((range) => !range || rangesOverlap(area, dataRange(range))))
    throw new Error(
      "Filling merged cells, tables, validation or conditional-format ranges is not implemented yet.",
    );
  checkCells(sheet, area);
  return { area, sheet, count };
}

function protectedRanges(sheet: WorksheetModel): string[] {
  const { merges, tables = [], validations = [], conditionalFormats = [] } = sheet;
  const rules = [...tables, ...validations, ...conditionalFormats];
  return [...(merges || []), ...rules.map(({ ref }) => ref)];
}

const fillable: ReadonlySet<string> = new Set<keyof WorksheetCell>([
  "value",
  "formula",
  "type",
  "format",
]);

function checkCells({ cells }: WorksheetModel, area: CellRectangle) {
  for (const address of addresses(area))
    for (const field in cells[address])
      if (!fillable.has(field))
        throw new Error("Filling cells with notes or unsupported metadata is not implemented yet.");
}
