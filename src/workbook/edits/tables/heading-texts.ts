// Formulas name the columns of a table by their headings, so these are texts. A year, a rate or a
// day that somebody puts there becomes the text that its cell shows.

import { holdsNumber } from "../../../calculation/cell-content";
import { dataRange } from "../../../formula/cell-address";
import { addresses } from "../../../formula/cell-area";
import { formatCellValue } from "../../formats/format-cell-value";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { withCells } from "../cells/with-cells";

/** Without `written`, which tells the cells that an edit writes, all headings count. */
export function withHeadingTexts(
  model: WorkbookModel,
  sheetIndex: number,
  written?: { has(address: string): boolean },
): WorkbookModel {
  const { cells, tables = [] } = model.sheets[sheetIndex]!;
  const texts = new Map<string, WorksheetCell>();
  for (const { ref } of tables) {
    const { start, end } = dataRange(ref);
    for (const address of addresses({ start, end: { ...end, row: start.row } })) {
      if (written && !written.has(address)) continue;
      const text = textOf(cells[address], model.date1904);
      if (text !== undefined) texts.set(address, { ...cells[address], value: text, type: "text" });
    }
  }
  return texts.size > 0 ? withCells(model, sheetIndex, texts) : model;
}

/** Nothing for what is a text already, or a formula. */
function textOf(cell: WorksheetCell = {}, date1904 = false): string | undefined {
  const { value, formula, format } = cell;
  if (formula || !(typeof value === "boolean" || holdsNumber(cell))) return undefined;
  return formatCellValue(value, format, { date1904, type: "number" });
}
