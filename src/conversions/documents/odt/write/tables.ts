// Writes tables with their column grid. Every table has styles of its own, which are
// gathered while the text is written.

import { sameValue } from "../../../../core/model/same-value";
import type {
  BlockNode,
  CellMargins,
  CellNode,
  TableAttributes,
  TableNode,
  TableRowNode,
} from "../../../../documents/model/rich-document";
import { documentCellMargins, sides } from "../../../../documents/tables/cell-margins";
import {
  documentTableColumnWidths,
  documentTableWidthsWithin,
} from "../../../../documents/tables/column-widths";
import {
  documentTableGridLayout,
  type TableGridEntry,
} from "../../../../documents/tables/grid-layout";
import { sum, widestTable } from "../../../../documents/tables/table-format";
import { masterPage } from "../page-names";
import { odtPoints } from "../vocabulary";

/** Where blocks stand: the width they may take, and whether the document begins with them. */
export type Place = { availableTwips: number; firstPage: boolean };

type Render = (nodes: readonly BlockNode[], place: Place) => string;

export function odtTableWriter() {
  const styles: string[] = [];
  let tables = 0;
  return {
    table(node: TableNode, render: Render, place: Partial<Place> = {}): string {
      const { availableTwips = 9_360, firstPage = false } = place;
      if (!isTextWidth(availableTwips)) throw new Error("Invalid OpenDocument table area.");
      const { rows } = documentTableGridLayout(node);
      const name = `TamwickTable${(tables += 1)}`;
      const widths = documentTableWidthsWithin(node, availableTwips);
      styles.push(...tableStyles(node, { name, widths, firstPage }));

      const cellStyle = cellStyles(node.attrs, name, styles);
      const cellAt = (entry: TableGridEntry) => {
        const inner = sum(widths.slice(entry.column, entry.column + entry.colspan));
        const content = render(entry.cell.content ?? [], {
          availableTwips: inner,
          firstPage: false,
        });
        return cell(entry, cellStyle(entry.cell), content || "<text:p/>");
      };
      const columns = widths.map(
        (_, i) => `<table:table-column table:style-name="${name}Column${i}"/>`,
      );
      const headers = headerRows(node.content ?? []);
      const written = rows.map(
        (entries) =>
          `<table:table-row>${entries.map((entry) => (entry.continuation ? covered(entry.colspan) : cellAt(entry))).join("")}</table:table-row>`,
      );
      const header = written.slice(0, headers).join("");
      return [
        `<table:table table:name="${name}" table:style-name="${name}">`,
        ...columns,
        header && `<table:table-header-rows>${header}</table:table-header-rows>`,
        ...written.slice(headers),
        "</table:table>",
      ].join("");
    },

    definitions: (): string => styles.join(""),
  };
}

function isTextWidth(twips: number): boolean {
  return Number.isInteger(twips) && twips >= 1 && twips <= widestTable;
}

function tableStyles(
  node: TableNode,
  { name, widths, firstPage }: { name: string; widths: number[]; firstPage: boolean },
): string[] {
  const { wordTableWidth, wordTableAutoFit } = node.attrs ?? {};
  const { kind, value } = wordTableWidth ?? { kind: "percent", value: 100 };
  const grid = documentTableColumnWidths(node);
  const page = firstPage ? ` style:master-page-name="${masterPage}"` : "";
  const relative = kind === "percent" ? ` style:rel-width="${value}%"` : "";
  return [
    `<style:style style:name="${name}" style:family="table"${page}><style:table-properties table:align="left" table:border-model="collapsing" style:width="${odtPoints(sum(widths))}"${relative}/></style:style>`,
    ...widths.map(
      (width, i) =>
        `<style:style style:name="${name}Column${i}" style:family="table-column"><style:table-column-properties style:column-width="${odtPoints(width)}" style:rel-column-width="${grid?.[i] ?? 1}*" style:use-optimal-column-width="${wordTableAutoFit !== false}"/></style:style>`,
    ),
  ];
}

/** Gives the style of a cell: one for all cells of a table with the same margins. */
function cellStyles(attrs: TableAttributes = {}, table: string, styles: string[]) {
  const border = attrs.wordTableBorderMode === "none" ? "none" : "0.5pt solid #000000";
  const known: CellMargins[] = [];
  return (cell: CellNode): string => {
    const margins = documentCellMargins(attrs, cell.attrs);
    const found = known.findIndex((each) => sameValue(each, margins));
    if (found >= 0) return `${table}Cell${found}`;
    const name = `${table}Cell${known.push(margins) - 1}`;
    const padding = sides.map((side) => `fo:padding-${side}="${margins[side]}pt"`).join(" ");
    styles.push(
      `<style:style style:name="${name}" style:family="table-cell"><style:table-cell-properties fo:border="${border}" style:vertical-align="top" ${padding}/></style:style>`,
    );
    return name;
  };
}

/** How many rows are repeated on each page: the first ones, as far as all cells are headers. */
function headerRows(rows: readonly TableRowNode[]): number {
  const isHeader = rows.map(({ content = [] }) => {
    const headers = content.filter(({ type }) => type === "tableHeader").length;
    if (headers > 0 && headers < content.length)
      throw new Error(
        "Mixed header cells are outside this OpenDocument table conversion. The original is unchanged.",
      );
    return headers > 0;
  });
  const count = isHeader.includes(false) ? isHeader.indexOf(false) : rows.length;
  if (isHeader.includes(true, count))
    throw new Error(
      "OpenDocument repeated table headers must precede the other rows. The original is unchanged.",
    );
  return count;
}

function cell({ colspan, rowspan }: TableGridEntry, style: string, content: string): string {
  const columns = colspan > 1 ? ` table:number-columns-spanned="${colspan}"` : "";
  const rows = rowspan > 1 ? ` table:number-rows-spanned="${rowspan}"` : "";
  return `<table:table-cell table:style-name="${style}" office:value-type="string"${columns}${rows}>${content}</table:table-cell>${covered(colspan - 1)}`;
}

function covered(cells: number): string {
  return "<table:covered-table-cell/>".repeat(cells);
}
