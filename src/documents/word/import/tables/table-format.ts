// Reads the format of a table: its borders, column grid, width and cell margins. The
// styles that it is based on count too, as far as the model can follow them.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  elements,
  givenAttribute,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { TableAttributes, TableWidth } from "../../../model/rich-document";
import { mostColumns } from "../../../tables/grid-layout";
import { sum, validateDocumentTableFormat, widestTable } from "../../../tables/table-format";
import { childValue, points, wordValue, type ImportIssues } from "../word-values";
import { borderMode, joinLines, modeOfAllCells, readLines } from "./table-borders";
import { margins } from "./table-margins";
import { tableProperties, tableStyle, type FormatOptions } from "./table-styles";

/**
 * The table's style, already merged with its bases, is joined with the table's own `tblPr`, which
 * comes second and so wins. For lines, the cells are asked first, and the joined lines of style
 * and table count only if the cells don't share one look. The grid is read before the width, since
 * an automatic width needs one. Whatever can't be followed is added to `issues`, and the
 * attributes are validated last.
 */
export function importWordTableFormat(table: XmlElement, options: FormatOptions): TableAttributes {
  const { issues } = options;
  const own = child(table, NS.word, "tblPr");
  const style = tableStyle(childValue(own, "tblStyle"), options);
  const properties = new Map([...style.properties, ...tableProperties(own, issues)]);

  const attrs: TableAttributes = {};
  const cellMargins = margins(child(own, NS.word, "tblCellMar"), issues);
  if (cellMargins) attrs.wordTableMargins = cellMargins;
  // `style.id` is the resolved id, so a table that names no style gets this look too if the file's
  // default is "TableGrid".
  const usualMode = style.id === "TableGrid" ? "single-auto" : "none";
  const lines = joinLines([style.lines, readLines(own)]);
  // When the cells agree, `borderMode` isn't called, so the phrases collected for the table's
  // lines, such as duplicates, never become issues.
  attrs.wordTableBorderMode = modeOfAllCells(table) ?? borderMode(lines, usualMode, issues);
  const grid = columnGrid(child(table, NS.word, "tblGrid"), issues);
  if (grid.length > 0) attrs.wordTableGrid = grid;
  const width = tableWidth(properties.get("tblW"), grid.length > 0, issues);
  if (width) attrs.wordTableWidth = width;
  attrs.wordTableAutoFit = isAutoFit(properties.get("tblLayout"), issues);
  return checkedFormat(attrs, issues);
}

function checkedFormat(attrs: TableAttributes, issues: ImportIssues): TableAttributes {
  try {
    return validateDocumentTableFormat(attrs);
  } catch {
    issues.add("unsupported table width or grid");
    // Grid and width go together, because the error isn't examined to see which one was refused.
    const { wordTableGrid, wordTableWidth, ...others } = attrs;
    return others;
  }
}

function columnGrid(element: XmlElement | undefined, issues: ImportIssues): number[] {
  const columns = elements(element);
  const widths = columns.map((column) => Number(attribute(column, NS.word, "w")));
  // An empty list passes, so a table without a grid raises no issue here. The caller then leaves
  // the attribute out.
  const isGrid =
    columns.every((column) => isElement(column, NS.word, "gridCol")) &&
    widths.every((width) => Number.isInteger(width) && width > 0) &&
    widths.length <= mostColumns &&
    sum(widths) <= widestTable;
  if (isGrid) return widths;
  issues.add("invalid table column grid");
  return [];
}

function tableWidth(
  element: XmlElement | undefined,
  hasGrid: boolean,
  issues: ImportIssues,
): TableWidth | undefined {
  const type = givenAttribute(element, NS.word, "type") ?? "auto";
  const width = attribute(element, NS.word, "w");
  if (type === "pct") {
    // The number without a sign is in fiftieths of a percent: "5000" becomes 100, as does "100%".
    const value = width.endsWith("%") ? Number(width.slice(0, -1)) : Number(width) / 50;
    return { kind: "percent", value };
  }
  if (type === "dxa") return { kind: "points", value: points(width) };
  // "auto" with a width other than 0 is unsupported, even with a grid.
  const isAutomatic = type === "auto" && Number(width) === 0;
  if (isAutomatic && hasGrid) return { kind: "auto", value: 0 };
  issues.add(
    isAutomatic ? "automatic table width without a column grid" : "unsupported table width",
  );
  return undefined;
}

function isAutoFit(element: XmlElement | undefined, issues: ImportIssues): boolean {
  const layout = wordValue(element) || attribute(element, NS.word, "type");
  if (!["", "fixed", "autofit"].includes(layout)) issues.add("unsupported table sizing");
  // An unknown layout is reported but still counts as automatic sizing.
  return layout !== "fixed";
}
