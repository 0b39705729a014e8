// Column widths, row heights, merged cells and frozen rows of an imported worksheet.

import {
  cellAddress,
  columnLetters,
  gridColumns,
  gridRows,
} from "../../../../core/model/cell-address";
import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  childrenNamed,
  descendants,
  givenAttribute,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { isIntegerWithin } from "../../../model/checks";
import type { WorksheetModel } from "../../../model/workbook-model";
import { isColumnWidth, isRowHeight } from "../../../model/worksheet-dimensions";
import { isOn } from "../../native-attributes";
import type { ImportIssues } from "../issues/import-issues";

export const usualRowHeight = 15; // points, in files that state none
const usualColumnWidth = 8.43; // characters

/** Each column has one definition. Some may have two, but thousands would take minutes. */
const mostDefinedColumns = 2 * gridColumns;

/** Fails for columns and merged cells that lie nowhere. */
export function importLayout(worksheet: XmlElement, issues: ImportIssues): Partial<WorksheetModel> {
  const rows = childrenNamed(child(worksheet, NS.sheet, "sheetData"), NS.sheet, "row");
  const columns = childrenNamed(child(worksheet, NS.sheet, "cols"), NS.sheet, "col");
  if ([...rows, ...columns].some(isHiddenOrGrouped))
    issues.add("hidden or grouped rows or columns");
  return {
    columnWidths: columnWidths(columns, issues),
    ...defaultSizes(child(worksheet, NS.sheet, "sheetFormatPr"), issues),
    ...rowHeights(rows, issues),
    merges: merges(worksheet, issues),
    freezeTopRow: freezesTopRow(worksheet, issues),
  };
}

function isHiddenOrGrouped(node: XmlElement): boolean {
  return isOn(node, "hidden") || Number(attribute(node, "", "outlineLevel")) > 0;
}

function columnWidths(columns: XmlElement[], issues: ImportIssues): Record<string, number> {
  const widths: Record<string, number> = {};
  let columnsLeft = mostDefinedColumns;
  for (const column of columns) {
    const first = Number(attribute(column, "", "min"));
    const last = Number(attribute(column, "", "max"));
    columnsLeft -= last - first + 1;
    if (
      !isIntegerWithin(first, 1, gridColumns) ||
      !isIntegerWithin(last, first, gridColumns) ||
      columnsLeft < 0
    )
      throw new Error("Invalid worksheet column bounds.");
    const stated = givenAttribute(column, "", "width");
    if (stated === undefined) continue;
    const width = Number(stated);
    if (!isColumnWidth(width)) issues.add("column widths outside the current editor range");
    else for (let at = first; at <= last; at++) widths[columnLetters(at)] = width;
  }
  return widths;
}

function defaultSizes(format: XmlElement | undefined, issues: ImportIssues) {
  const height = Number(givenAttribute(format, "", "defaultRowHeight") ?? usualRowHeight);
  const width = Number(givenAttribute(format, "", "defaultColWidth") ?? usualColumnWidth);
  if (!isRowHeight(height) || !isColumnWidth(width) || isOn(format, "zeroHeight"))
    issues.add("unsupported default row/column sizes or hidden default rows");
  return {
    defaultRowHeight: isRowHeight(height) ? height : usualRowHeight,
    defaultColumnWidth: isColumnWidth(width) ? width : usualColumnWidth,
    ...(isOn(format, "customHeight") ? { defaultRowHeightManual: true } : {}),
  };
}

function rowHeights(rows: XmlElement[], issues: ImportIssues): Pick<WorksheetModel, "rowHeights"> {
  const heights: Record<string, number> = {};
  for (const row of rows) {
    const stated = givenAttribute(row, "", "ht");
    if (stated === undefined) continue;
    const number = Number(attribute(row, "", "r"));
    const height = Number(stated);
    if (isIntegerWithin(number, 1, gridRows) && isRowHeight(height)) heights[number] = height;
    else issues.add("row heights outside the current editor range");
  }
  return Object.keys(heights).length > 0 ? { rowHeights: heights } : {};
}

function merges(worksheet: XmlElement, issues: ImportIssues): string[] {
  const groups = childrenNamed(worksheet, NS.sheet, "mergeCells");
  return groups
    .flatMap((group) => childrenNamed(group, NS.sheet, "mergeCell"))
    .map((merge) => {
      const range = attribute(merge, "", "ref");
      const [start, end, ...more] = range.split(":").map(cellAddress);
      if (!end || more.length > 0 || start!.row !== end.row) issues.add("vertical merged cells");
      return range;
    });
}

function freezesTopRow(worksheet: XmlElement, issues: ImportIssues): boolean {
  const views = child(worksheet, NS.sheet, "sheetViews");
  const pane = views && descendants(views, NS.sheet, "pane")[0];
  if (!pane) return false;
  const isFrozen = ["frozen", "frozenSplit"].includes(attribute(pane, "", "state"));
  const split = (name: string) => Number(attribute(pane, "", name));
  if (!isFrozen || split("xSplit") !== 0 || split("ySplit") !== 1)
    issues.add("complex frozen panes");
  return true;
}
