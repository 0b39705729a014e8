// What was typed or pasted shows at once: where a date or an amount would be "####", its column grows.

import { getColName, parseCellRef } from "../../../../formula/cell-address";
import { textWidth } from "../../../../print/runtime/shown-number";
import { mergeAt } from "../../../../workbook/edits/cells/merged-cells";
import { withSheet } from "../../../../workbook/edits/with-sheet";
import { formatCellValue } from "../../../../workbook/formats/format-cell-value";
import { isGeneral } from "../../../../workbook/formats/number-format";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import { widestColumn } from "../../../../workbook/model/worksheet-dimensions";
import { fontOf, roomFor } from "./cell-room";
import { charactersFor, columnWidth } from "./geometry/sheet-sizes";

export function withRoomForNumbers(
  model: WorkbookModel,
  sheetIndex: number,
  addresses: readonly string[],
): WorkbookModel {
  const { cells, merges, defaultColumnWidth, columnWidths } = model.sheets[sheetIndex]!;
  const { date1904 = false, defaultFormat } = model;
  const wider: Record<string, number> = {};
  for (const address of addresses) {
    const { value = "", type, format: own } = cells[address] ?? {};
    const format = { ...defaultFormat, ...own };
    const place = parseCellRef(address)!;
    if (type !== "number" || isGeneral(format) || mergeAt(merges, place)) continue;
    const column = getColName(place.col);
    const width = columnWidth(wider[column] ?? columnWidths?.[column] ?? defaultColumnWidth);
    const missing =
      textWidth(formatCellValue(value, format, { type, date1904 }), fontOf(format)) -
      roomFor(format, width);
    if (missing > 0) wider[column] = Math.min(widestColumn, charactersFor(width + missing));
  }
  if (Object.keys(wider).length === 0) return model;
  return withSheet(model, sheetIndex, (sheet) => ({
    ...sheet,
    columnWidths: { ...sheet.columnWidths, ...wider },
  }));
}
