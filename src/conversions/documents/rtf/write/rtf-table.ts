// Writes a table as RTF rows. Each row tells where its cells end, then what they hold.

import type { TableNode } from "../../../../documents/model/rich-document";
import { documentCellMargins, sides } from "../../../../documents/tables/cell-margins";
import { documentTableWidthsWithin } from "../../../../documents/tables/column-widths";
import {
  documentTableGridLayout,
  type TableGridEntry,
} from "../../../../documents/tables/grid-layout";
import { sum } from "../../../../documents/tables/table-format";
import { sameValue } from "../../../../core/model/same-value";
import { cellBody } from "./rtf-text";

const availableTwips = 9_360; // 6.5 inches, to which percentages refer

export function rtfTable(table: TableNode): string {
  const { attrs = {}, content = [] } = table;
  const { columns, rows } = documentTableGridLayout(table);
  const widths = documentTableWidthsWithin(table, availableTwips);
  checkColumns(columns, rows);

  const border = attrs.wordTableBorderMode === "none" ? "\\brdrnil" : "\\brdrs\\brdrw10";
  const borders = ["t", "b", "l", "r"].map((side) => `\\clbrdr${side}${border}`).join("");
  const definition = ({ column, colspan, rowspan, continuation }: TableGridEntry) => {
    const merge = rowspan === 1 ? "" : continuation ? "\\clvmrg" : "\\clvmgf";
    const width = sum(widths.slice(column, column + colspan));
    const edge = sum(widths.slice(0, column + colspan));
    return `${merge}\\clvertalt${borders}\\clftsWidth3\\clwWidth${width}\\cellx${edge}`;
  };
  const body = ({ cell, continuation }: TableGridEntry) =>
    `\\pard\\intbl ${continuation ? "" : cellBody(cell.content)}\\cell `;

  return rows
    .map((entries, i) => {
      const own = content[i]!.content ?? [];
      const isHeader = own.length > 0 && own.every(({ type }) => type === "tableHeader");
      const look = `\\trowd\\trgaph0\\trleft0\\trautofit0${rowPadding(table, entries)}${isHeader ? "\\trhdr" : ""}\\trftsWidth3\\trwWidth${sum(widths)}`;
      return `${look}${entries.map(definition).join("")}\n${entries.map(body).join("")}\\row\n`;
    })
    .join("");
}

/** RTF has no columns but those that the edges of its cells show. */
function checkColumns(columns: number, rows: readonly TableGridEntry[][]): void {
  const edges = new Set(rows.flatMap((entries) => entries.map(({ column }) => column)));
  if (edges.size !== columns)
    throw new Error(
      "RTF export cannot preserve a hidden column grid yet. The original is unchanged.",
    );
}

/** Other programs read the paddings of single cells in different ways. */
function rowPadding({ attrs }: TableNode, entries: readonly TableGridEntry[]): string {
  const [margins, ...others] = entries.map(({ cell }) => documentCellMargins(attrs, cell.attrs));
  if (!others.every((other) => sameValue(other, margins)))
    throw new Error(
      "Different cell margins within one RTF row are not supported yet. Save a DOCX or ODT copy to retain them. The original is unchanged.",
    );
  return sides
    .map((side) => `\\trpadd${side[0]}${Math.round(margins![side] * 20)}\\trpaddf${side[0]}3`)
    .join("");
}
