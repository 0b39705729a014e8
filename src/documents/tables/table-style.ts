// A table's format as CSS, for the editor, print pages and exports.

import type { TableAttributes } from "../model/rich-document";
import { documentCellMargins } from "./cell-margins";
import { sum, validateDocumentTableFormat } from "./table-format";

type TableStyle = {
  width: string;
  tableLayout: "fixed" | "auto";
  "--word-table-border": string;
  "--word-table-cell-top": string;
  "--word-table-cell-right": string;
  "--word-table-cell-bottom": string;
  "--word-table-cell-left": string;
};

function documentTableStyle(attrs: TableAttributes = {}): TableStyle {
  validateDocumentTableFormat(attrs);
  const { top, right, bottom, left } = documentCellMargins(attrs);
  return {
    width: cssWidth(attrs),
    tableLayout: attrs.wordTableAutoFit === false ? "fixed" : "auto",
    "--word-table-border": attrs.wordTableBorderMode === "none" ? "none" : "0.5pt solid #000000",
    "--word-table-cell-top": `${top}pt`,
    "--word-table-cell-right": `${right}pt`,
    "--word-table-cell-bottom": `${bottom}pt`,
    "--word-table-cell-left": `${left}pt`,
  };
}

function cssWidth({ wordTableWidth, wordTableGrid }: TableAttributes): string {
  const { kind, value } = wordTableWidth ?? { kind: "percent", value: 100 };
  switch (kind) {
    case "auto":
      return `${sum(wordTableGrid ?? []) / 20}pt`;
    case "percent":
      return `${value}%`;
    case "points":
      return `${value}pt`;
  }
}

/** The same as one text of declarations. */
export function documentTableCss(attrs?: TableAttributes): string {
  return Object.entries(documentTableStyle(attrs))
    .map(([name, value]) => `${name === "tableLayout" ? "table-layout" : name}:${value};`)
    .join("");
}
