// What a file hides. The copy shows all of it and says so, or somebody would hand it on unaware.

import { enumerated } from "../../../core/model/text/enumerated";
import { parseCellRef } from "../../../formula/cell-address";
import type { GridSheet } from "../grid-workbook";

const most = 20_000; // rows that an import may hold

/** From the first one to the one before `end`. Files often hide all that is empty, up to the edge. */
export function hide(sheet: GridSheet, lines: "rows" | "columns", start: number, end: number) {
  sheet.hidden ??= { rows: new Set(), columns: new Set() };
  for (let at = start; at < Math.min(end, most); at++) sheet.hidden[lines].add(at);
}

/** One sentence, or the empty text where nothing was hidden. */
export function remarkOnHidden(sheets: readonly GridSheet[]): string {
  const found = new Set<string>();
  for (const { cells, hidden, isHidden } of sheets) {
    if (isHidden) found.add("worksheets");
    if (!hidden) continue;
    for (const [address, { type }] of cells) {
      const { row, col } = parseCellRef(address)!;
      if (type !== "blank" && hidden.rows.has(row)) found.add("rows");
      if (type !== "blank" && hidden.columns.has(col)) found.add("columns");
    }
  }
  const names = ["rows", "columns", "worksheets"].filter((name) => found.has(name));
  return names.length > 0 ? `Hidden ${enumerated(names)} are shown.` : "";
}
