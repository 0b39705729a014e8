// Writes a worksheet as a web page with one table. Cells show what the grid shows, and tell
// their exact value beside it: to us, and to other programs in the way that those know.

import { escapeText } from "../../../core/office/xml/write-xml";
import { cellName } from "../../../formula/cell-address";
import { usedRange } from "../cells/used-range";
import type { GridSheet } from "../grid-workbook";
import { cellMarkup } from "./cell-markup";
import { shownText } from "./shown-text";

export function writeWebTable(sheet: GridSheet): Uint8Array {
  const { end } = usedRange(sheet.cells.keys());
  const spans = columnSpans(sheet);
  const rows: string[] = [];
  for (let row = 0; row <= end.row; row++) {
    let cells = "";
    for (let column = 0; column <= end.col; column++) {
      const address = cellName(row, column);
      const span = spans.get(address) ?? 1;
      const cell = sheet.cells.get(address);
      cells += cellMarkup(cell, cell ? shownText(cell) : "", span);
      column += span - 1;
    }
    rows.push(`<tr>${cells}</tr>`);
  }
  return Buffer.from(
    '<!DOCTYPE html>\n<html><head><meta charset="utf-8">' +
      `<title>${escapeText(sheet.name)}</title></head><body><table>\n` +
      `${rows.join("\n")}\n</table></body></html>\n`,
  );
}

/** Merged cells that hide a value stay apart: the page would lose it. */
function columnSpans({ cells, merges }: GridSheet): Map<string, number> {
  const spans = new Map<string, number>();
  for (const { start, end } of merges) {
    const covered = Array.from({ length: end.col - start.col }, (_, at) =>
      cells.get(cellName(start.row, start.col + at + 1)),
    );
    if (covered.every((cell) => (cell?.value ?? "") === ""))
      spans.set(cellName(start.row, start.col), covered.length + 1);
  }
  return spans;
}
