// One worksheet, or a range of it, as a table. `print/runtime` measures its rows and divides
// it into pages.

import type { Steps } from "../../core/model/steps";
import { paperSize } from "../../core/model/paper";
import { documentLayout, type FullLayout } from "../../documents/model/layout";
import { cellName, dataRange, getColName, type CellRectangle } from "../../formula/cell-address";
import { rangeSize } from "../../formula/cell-area";
import { chartSvg } from "../../workbook/look/chart-picture";
import type { WorksheetPrintSetup } from "../../workbook/model/print-setup";
import type { WorkbookModel, WorksheetModel } from "../../workbook/model/workbook-model";
import { usualColumnWidth } from "../../workbook/model/worksheet-dimensions";
import {
  printColumn,
  printTitleColumns,
  worksheetPrintSetup,
} from "../../workbook/print/print-setup";
import { rowPassesFilter } from "../../workbook/rules/filter";
import { validationSteps } from "../../workbook/validate-workbook";
import { cellHtml, cellLook } from "./cell-html";
import { htmlEscape } from "./html-escape";
import { checkLength } from "./largest-page";
import type { PageLook } from "./page-look";
import { SheetCells } from "./sheet-cells";
import { shownRange } from "./shown-range";
import { headingIndex, type WorksheetPrintConfiguration } from "./worksheet-configuration";

export type WorksheetOptions = {
  sheetIndex?: number; // the first one when absent
  range?: string; // such as "A1:C9"; empty for the print area or all used cells
  paper?: string; // these take the place of the worksheet's own settings
  landscape?: boolean;
  gridlines?: boolean;
};

const mostColumns = 40; // without those that are repeated
const pixelsPerInch = 96;

export function* worksheetHtml(
  model: WorkbookModel,
  options: WorksheetOptions,
  look: PageLook,
): Steps<{ html: string; layout: FullLayout }> {
  yield* validationSteps(model);
  const { sheetIndex = 0, range } = options;
  const sheet = Number.isInteger(sheetIndex) ? model.sheets[sheetIndex] : undefined;
  if (!sheet) throw new Error("Choose a worksheet to print.");
  if (sheet.printLayoutUnsupported?.length)
    throw new Error(
      `This imported workbook uses unsupported print settings: ${sheet.printLayoutUnsupported.join(", ")}. Its original layout is preserved.`,
    );

  const stored = worksheetPrintSetup(sheet.printSetup);
  const setup = { ...stored, ...given(options) };
  const cells = new SheetCells(model, sheet);
  const chosen = range || setup.area;
  const selection = chosen
    ? dataRange(chosen)
    : shownRange(sheet, { printed: cells, hasGridlines: setup.gridlines });
  if (rangeSize(selection).columns > mostColumns)
    throw new Error("Choose a print selection of up to 40 columns.");

  const layout = documentLayout(setup);
  const charts = chosen ? [] : (sheet.charts ?? []);
  const html = [
    yield* tableHtml({ sheet, cells, setup, selection, look }, layout),
    ...charts.map(
      (chart) =>
        `<figure style="break-inside:avoid">${chartSvg(model, sheetIndex, chart)}</figure>`,
    ),
  ];
  return { html: html.join(""), layout };
}

function given({ paper, landscape, gridlines }: WorksheetOptions) {
  return {
    ...(paper !== undefined && { paper }),
    ...(landscape !== undefined && { landscape }),
    ...(gridlines !== undefined && { gridlines }),
  };
}

// ── The table ────────────────────────────────────────────────────────────────

type Selection = {
  sheet: WorksheetModel;
  cells: SheetCells;
  setup: WorksheetPrintSetup;
  selection: CellRectangle;
  look: PageLook;
};

type Columns = WorksheetPrintConfiguration["columns"];
type Merge = WorksheetPrintConfiguration["merges"][number];

function* tableHtml(printed: Selection, layout: FullLayout): Steps<string> {
  const { sheet, setup, selection } = printed;
  const titleRows = titleRowsOf(printed);
  const titleColumns = printTitleColumns(setup.repeatColumns);
  const lastRow = Math.max(selection.end.row, titleRows.at(-1) ?? 0) + 1;
  const columns = columnsOf(printed, titleColumns, lastRow);
  const { head, body, merges } = yield* rowsHtml(printed, { titleRows, columns });

  const { width, height } = paperSize(layout.paper, layout.landscape);
  const configuration: WorksheetPrintConfiguration = {
    columns,
    repeatColumns: setup.headings ? [headingIndex, ...titleColumns] : titleColumns,
    headings: setup.headings,
    pageOrder: setup.pageOrder,
    horizontalCentered: setup.horizontalCentered,
    verticalCentered: setup.verticalCentered,
    merges,
    rowBreaks: setup.rowBreaks.map((row) => row - 1),
    columnBreaks: setup.columnBreaks.map(printColumn),
    scaling: setup.scaling,
    pageWidth: (width - layout.left - layout.right) * pixelsPerInch,
    pageHeight: (height - layout.top - layout.bottom) * pixelsPerInch,
  };
  const total = columns.reduce((sum, column) => sum + column.width, 0);
  return [
    `<div data-tamwick-sheet-print="${htmlEscape(JSON.stringify(configuration))}" style="width:${total}px">`,
    `<h1 class="sheet-title">${htmlEscape(sheet.name)}</h1>`,
    `<table class="sheet" style="width:${total}px"><colgroup>`,
    ...columns.map((column) => `<col style="width:${column.width}px">`),
    `</colgroup>${head && `<thead>${head}</thead>`}<tbody>${body}</tbody></table></div>`,
  ].join("");
}

/** Those of the print setup, else a frozen top row that the selection begins with. */
function titleRowsOf({ sheet, setup, selection }: Selection): number[] {
  if (!setup.repeatRows) return sheet.freezeTopRow && selection.start.row === 0 ? [0] : [];
  const [first, last = first] = setup.repeatRows.split(":").map(Number);
  return Array.from({ length: last - first + 1 }, (_, at) => first - 1 + at);
}

function columnsOf(
  { sheet, setup, selection: { start, end } }: Selection,
  titleColumns: number[],
  lastRow: number,
): Columns {
  const { columnWidths = {}, defaultColumnWidth = usualColumnWidth } = sheet;
  const indexes = new Set(titleColumns);
  for (let index = start.col; index <= end.col; index++) indexes.add(index);
  const columns = [...indexes]
    .sort((one, other) => one - other)
    .map((index) => {
      const characters = columnWidths[getColName(index)] ?? defaultColumnWidth;
      return { index, width: characters * 8 + 12 };
    });
  if (!setup.headings) return columns;
  const numbers = { index: headingIndex, width: Math.max(38, 9 * `${lastRow}`.length + 12) };
  return [numbers, ...columns];
}

// ── Its rows ─────────────────────────────────────────────────────────────────

/** Rules with formulas may take a millisecond for each cell. */
const rowsInStep = 10;

function* rowsHtml(
  printed: Selection,
  { titleRows, columns }: { titleRows: number[]; columns: Columns },
): Steps<{ head: string; body: string; merges: Merge[] }> {
  const { sheet, cells, setup, selection, look } = printed;
  const lookOfCells = cellLook(look, setup.gridlines);
  const indexes = columns.map(({ index }) => index).filter((index) => index !== headingIndex);
  const merges = mergesByRow(sheet);
  const printedMerges = new Map<string, Merge>(); // each stretch of columns once

  let head = setup.headings ? lettersHtml(indexes) : "";
  for (const row of titleRows) head += rowHtml(row);

  const body: string[] = [];
  let length = 0;
  for (let row = selection.start.row; row <= selection.end.row; row++) {
    if (titleRows.includes(row) || !rowPassesFilter(sheet, row, cells.value)) continue;
    const html = rowHtml(row);
    length += html.length;
    checkLength(length);
    if (body.push(html) % rowsInStep === 0) yield;
  }
  return { head, body: body.join(""), merges: [...printedMerges.values()] };

  function rowHtml(row: number): string {
    const height = rowHeight(sheet, row);
    const ofRow = merges.get(row);
    // Joined once, texts take a third less time than when they grow cell by cell.
    const html = [`<tr data-print-row="${row}">`, setup.headings ? rowNumberHtml(row, height) : ""];
    for (const column of indexes) {
      const merge = ofRow?.find(({ first, last }) => first <= column && column <= last);
      if (merge) checkMerge(merge);
      if (merge && column > merge.first) continue;
      const span = merge && merge.last - merge.first + 1;
      const cell = cells.cell(cellName(row, column));
      html.push(cellHtml(cell, { column, span, height }, lookOfCells));
    }
    html.push("</tr>");
    return html.join("");
  }

  function checkMerge(merge: Merge) {
    const { first, last } = merge;
    if (indexes.filter((index) => first <= index && index <= last).length < last - first + 1)
      throw new Error("Expand the print selection to include complete merged cells.");
    printedMerges.set(`${first}:${last}`, merge);
  }
}

/** Merged cells are one row high. */
function mergesByRow({ merges = [] }: WorksheetModel): Map<number, Merge[]> {
  const byRow = new Map<number, Merge[]>();
  for (const { start, end } of merges.map(dataRange)) {
    const merge = { first: start.col, last: end.col };
    const ofRow = byRow.get(start.row);
    if (ofRow) ofRow.push(merge);
    else byRow.set(start.row, [merge]);
  }
  return byRow;
}

/** In points. Rows without one are as high as their texts. */
function rowHeight(sheet: WorksheetModel, row: number): number | undefined {
  const usual = sheet.defaultRowHeightManual ? sheet.defaultRowHeight : undefined;
  return sheet.rowHeights?.[row + 1] ?? usual;
}

function lettersHtml(columns: number[]): string {
  const letters = columns.map(
    (column) =>
      `<th class="sheet-header" data-print-column="${column}" scope="col">${getColName(column)}</th>`,
  );
  return `<tr data-print-row="${headingIndex}"><th class="sheet-header" data-print-column="${headingIndex}"></th>${letters.join("")}</tr>`;
}

function rowNumberHtml(row: number, height: number | undefined): string {
  const attributes = `class="sheet-header" data-print-column="${headingIndex}" scope="row"`;
  if (height === undefined) return `<th ${attributes}>${row + 1}</th>`;
  const inner = `<div style="height:calc(${height}pt - 1px);overflow:hidden">${row + 1}</div>`;
  return `<th ${attributes} style="padding:0;height:${height}pt">${inner}</th>`;
}
