// Tables. Word wants a grid for every table, a paragraph at the end of every cell,
// and an empty cell in each row that a taller cell covers.

import type { CellMargins, TableAttributes, TableNode } from "../../model/rich-document";
import { documentCellMargins } from "../../tables/cell-margins";
import { documentTableColumnWidths, documentTableWidth } from "../../tables/column-widths";
import { documentTableGridLayout, type TableGridEntry } from "../../tables/grid-layout";
import { sum } from "../../tables/table-format";
import { word, type Attributes } from "./markup";
import { properties, twips } from "./properties";

/** Writes the blocks of a cell, whose width is given in twips. */
type WriteCell = (content: TableGridEntry["cell"]["content"], width: number) => string;

/** `width` is the room that the table has, in twips. */
export function writeTable(table: TableNode, width: number, writeCell: WriteCell): string {
  const { attrs = {} } = table;
  const { columns, rows } = documentTableGridLayout(table);
  const ownWidths = documentTableColumnWidths(table);
  const widths = ownWidths ?? equalWidths(columns, width);
  const stretch = documentTableWidth(attrs.wordTableWidth, sum(widths), width) / sum(widths);

  function writeEntry(entry: TableGridEntry): string {
    const { column, colspan, rowspan, continuation, cell } = entry;
    const room = sum(widths.slice(column, column + colspan));
    const { left, right } = documentCellMargins(attrs, cell.attrs);
    const textWidth = Math.max(1, Math.floor(room * stretch) - twips(left + right));
    const margins = cell.attrs?.wordCellMargins && documentCellMargins(attrs, cell.attrs);
    const format = properties("tcPr", {
      tcW: ownWidths && { w: room, type: "dxa" },
      gridSpan: colspan > 1 ? { val: colspan } : undefined,
      vMerge: rowspan > 1 ? { val: continuation ? "continue" : "restart" } : undefined,
      tcMar: margins && !continuation ? marginList("tcMar", margins) : undefined,
    });
    return word(
      "tc",
      {},
      format + (continuation ? "<w:p/>" : closed(writeCell(cell.content, textWidth))),
    );
  }

  const grid = widths.map((w) => word("gridCol", { w })).join("");
  const lines = rows.map((entries, index) => {
    const own = table.content![index].content ?? [];
    const isHeader = own.length > 0 && own.every(({ type }) => type === "tableHeader");
    const format = properties("trPr", { tblHeader: isHeader ? {} : undefined });
    return word("tr", {}, format + entries.map(writeEntry).join(""));
  });
  return word("tbl", {}, `${tableFormat(attrs)}${word("tblGrid", {}, grid)}${lines.join("")}`);
}

function equalWidths(columns: number, total: number): number[] {
  return Array.from({ length: columns }, () => Math.max(1, Math.floor(total / columns)));
}

/** A cell that ends with anything but a paragraph makes Word call the file damaged. */
function closed(blocks: string): string {
  return blocks.endsWith("</w:p>") || blocks.endsWith("<w:p/>") ? blocks : `${blocks}<w:p/>`;
}

// ── Format ───────────────────────────────────────────────────────────────────

function tableFormat(attrs: TableAttributes): string {
  const { wordTableMargins, wordTableAutoFit, wordTableBorderMode } = attrs;
  return properties("tblPr", {
    tblW: tableWidth(attrs),
    tblBorders: borders(wordTableBorderMode ?? "single-auto"),
    tblLayout: { type: wordTableAutoFit === false ? "fixed" : "autofit" },
    tblCellMar: wordTableMargins ? marginList("tblCellMar", documentCellMargins(attrs)) : undefined,
  });
}

function tableWidth({ wordTableWidth }: TableAttributes): Attributes {
  const { kind, value } = wordTableWidth ?? { kind: "percent", value: 100 };
  switch (kind) {
    case "percent":
      return { w: Math.round(value * 50), type: "pct" }; // fiftieths of a percent
    case "points":
      return { w: twips(value), type: "dxa" };
    case "auto":
      return { w: 0, type: "auto" };
  }
}

function borders(mode: NonNullable<TableAttributes["wordTableBorderMode"]>): string {
  const line = {
    none: { val: "none", sz: 0, space: 0, color: "auto" },
    "single-auto": { val: "single", sz: 4, space: 0, color: "auto" },
    "single-black": { val: "single", sz: 4, space: 0, color: "000000" },
  }[mode];
  return properties("tblBorders", {
    top: line,
    left: line,
    bottom: line,
    right: line,
    insideH: line,
    insideV: line,
  });
}

function marginList(owner: "tblCellMar" | "tcMar", margins: Required<CellMargins>): string {
  const side = (points: number) => ({ w: twips(points), type: "dxa" });
  return properties(owner, {
    top: side(margins.top),
    left: side(margins.left),
    bottom: side(margins.bottom),
    right: side(margins.right),
  });
}
