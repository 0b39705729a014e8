// Divides the table of a worksheet into pages: a section for each, and behind them one for
// each chart.

import type { WorksheetPages } from "../page/print-document";
import { headingIndex, type WorksheetPrintConfiguration } from "../page/worksheet-configuration";
import { fitCells } from "./fit-cells";
import { mostPages } from "./most-pages";
import {
  planWorksheetPages,
  type PlannedPage,
  type Row,
  type RowPart,
} from "./plan-worksheet-pages";

const mostCells = 150_000;
const spare = 2; // pixels of a chart's page that stay free
const roomForBorder = 1; // pixels: half of a table's upper border stands above the table

/** Nothing when the content is no worksheet. */
export function buildWorksheetPrintPages(content: HTMLElement): WorksheetPages | undefined {
  const sheet = content.querySelector<HTMLElement>("[data-tamwick-sheet-print]");
  if (!sheet) return undefined;
  const configuration = JSON.parse(sheet.dataset.tamwickSheetPrint!) as WorksheetPrintConfiguration;
  const table = sheet.querySelector("table")!;
  fitCells(table, configuration);

  const rows = measuredRows(table.tBodies[0]!).map((row) => withGaps(row, configuration));
  const titleRows = table.tHead ? measuredRows(table.tHead) : [];
  const title = sheet.querySelector<HTMLElement>(".sheet-title")!;
  // Its copies have the same lines, also above fewer columns: no row below is moved off its page.
  title.style.cssText = `width:max-content;max-width:${widestTitle(title, configuration)}px`;
  // Wider than centred columns, it is centred with them: else it could reach beyond the paper.
  const { width } = title.getBoundingClientRect();
  if (configuration.horizontalCentered) title.style.marginLeft = `min(0px, 50% - ${width / 2}px)`;
  const titleHeight = heightWithMargins(title);
  const plan = planWorksheetPages({ ...configuration, rows, titleRows, titleHeight });

  const charts = [...content.querySelectorAll<HTMLElement>(":scope > figure")];
  const pages = plan.pages.length + charts.length;
  if (pages > mostPages) throw new Error("Print up to 200 worksheet and chart pages at a time.");

  const pieces: Pieces = {
    configuration,
    title,
    table,
    scale: plan.scale,
    rows: new Map([...titleRows, ...rows].map((row) => [row.index, row])),
    cells: 0,
  };
  sheet.replaceWith(...plan.pages.map((page, number) => pageSection(page, number + 1, pieces)));
  for (const chart of charts) fillPage(chart, configuration);
  return {
    pages,
    tablePages: plan.pages.length,
    chartPages: charts.length,
    scale: plan.scale,
    across: plan.across,
    down: plan.down,
  };
}

// ── Measurements ─────────────────────────────────────────────────────────────

type MeasuredRow = Row & {
  element: HTMLTableRowElement;
  cells: Map<number, HTMLTableCellElement>; // by column; merged cells stand at their first
};

function measuredRows({ rows }: HTMLTableSectionElement): MeasuredRow[] {
  return Array.from(rows, (element) => ({
    index: Number(element.dataset.printRow),
    height: element.getBoundingClientRect().height,
    element,
    cells: new Map(Array.from(element.cells, (cell) => [Number(cell.dataset.printColumn), cell])),
  }));
}

const largestScale = 4;

/** A row that may be higher than a page is cut where no line of its texts is. */
function withGaps(
  row: MeasuredRow,
  { pageHeight }: Pick<WorksheetPrintConfiguration, "pageHeight">,
): MeasuredRow {
  if (row.height * largestScale < pageHeight) return row;
  const { top } = row.element.getBoundingClientRect();
  const lines = linesIn(row.element)
    .map((line) => ({ top: line.top - top, bottom: line.bottom - top - lineOverlap }))
    .sort((one, other) => one.top - other.top);
  const gaps: number[] = [];
  let end = Infinity; // of the lines so far
  for (const line of lines) {
    if (line.top >= end) gaps.push(line.top);
    end = end === Infinity ? line.bottom : Math.max(end, line.bottom);
  }
  return { ...row, gaps };
}

function linesIn(element: Element): DOMRect[] {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  const lines: DOMRect[] = [];
  while (texts.nextNode()) {
    range.selectNodeContents(texts.currentNode);
    lines.push(...range.getClientRects());
  }
  return lines;
}

const lineOverlap = 2; // pixels by which the letters of two lines may reach into one another

/** As the table, as far as a page has room for it. */
function widestTitle(
  title: HTMLElement,
  { pageWidth, scaling }: Pick<WorksheetPrintConfiguration, "pageWidth" | "scaling">,
): number {
  const largest = scaling.mode === "percent" ? scaling.percent / 100 : 1;
  return Math.min(title.clientWidth, pageWidth / largest);
}

function heightWithMargins(element: Element): number {
  const { marginTop, marginBottom } = getComputedStyle(element);
  const { height } = element.getBoundingClientRect();
  return height + Number.parseFloat(marginTop) + Number.parseFloat(marginBottom);
}

// ── Pages ────────────────────────────────────────────────────────────────────

type Pieces = {
  configuration: WorksheetPrintConfiguration;
  title: HTMLElement;
  table: HTMLTableElement;
  scale: number;
  rows: Map<number, MeasuredRow>;
  cells: number; // copied so far
};

/**
 * Of a fixed size, whatever is in it: the browser then prints each section on a page of its
 * own. The whole content is scaled as it stands, so that its lines are as planned.
 */
function pageSection(page: PlannedPage, number: number, pieces: Pieces): HTMLElement {
  const { configuration, scale } = pieces;
  const section = document.createElement("section");
  section.className = "worksheet-print-page";
  section.dataset.sheetPage = `${number}`;
  section.dataset.sheetBand = `${page.band}`;
  section.style.cssText = `contain:size layout;width:${configuration.pageWidth}px;height:${configuration.pageHeight - 1}px;overflow-y:clip;padding:${Math.max(page.offsetY, roomForBorder)}px 0 0 ${page.offsetX}px`;

  const widths = new Map(configuration.columns.map(({ index, width }) => [index, width]));
  const columns = page.columns.map((index) => widths.get(index)!);
  const width = columns.reduce((sum, column) => sum + column, 0);
  const block = document.createElement("div");
  const scaling = scale === 1 ? "" : `;transform:scale(${scale});transform-origin:0 0`;
  block.style.cssText = `width:${width}px${scaling}`;
  if (page.showTitle || page.reserveTitle) block.append(titleCopy(page, pieces));
  block.append(tableCopy(page, columns, pieces));
  section.append(block);
  return section;
}

function titleCopy({ reserveTitle }: PlannedPage, { title }: Pieces): HTMLElement {
  const copy = title.cloneNode(true) as HTMLElement;
  if (reserveTitle) {
    copy.style.visibility = "hidden";
    copy.ariaHidden = "true";
  }
  return copy;
}

function tableCopy(page: PlannedPage, columns: number[], pieces: Pieces): HTMLElement {
  const table = pieces.table.cloneNode() as HTMLTableElement;
  table.style.width = "100%";
  const group = document.createElement("colgroup");
  for (const width of columns) {
    const column = document.createElement("col");
    column.style.width = `${width}px`;
    group.append(column);
  }
  table.append(group);
  const { head, body } = rowsInOrder(page);
  if (head.length > 0) table.createTHead().append(...head.map((row) => rowCopy(row, page, pieces)));
  const parts = new Map(page.parts.map((part) => [part.row, part]));
  table.createTBody().append(
    ...body.map((row) => {
      const part = parts.get(row);
      const copy = rowCopy(row, page, pieces);
      return part ? partOfRow(copy, part, table) : copy;
    }),
  );
  return table;
}

/** The whole row in a table of its own, of which only the part is in sight. */
function partOfRow(row: HTMLElement, { top, height }: RowPart, around: HTMLTableElement) {
  const table = around.cloneNode() as HTMLTableElement;
  const columns = around.querySelector("colgroup")!;
  table.style.marginTop = `${-top}px`;
  table.append(columns.cloneNode(true));
  table.createTBody().append(row);
  const window = document.createElement("div");
  // A pixel wider than its cell, for the border at its right.
  window.style.cssText = `height:${height}px;margin-right:-1px;padding-right:1px;overflow:hidden`;
  window.append(table);

  const copy = document.createElement("tr");
  const cell = copy.insertCell();
  cell.colSpan = columns.childElementCount;
  cell.style.cssText = "padding:0;border:0";
  cell.append(window);
  return copy;
}

/** What stands above the title rows in the worksheet, such as its heading, does so on paper. */
function rowsInOrder({ titleRows, rows }: PlannedPage): { head: number[]; body: number[] } {
  const first = titleRows.find((row) => row !== headingIndex) ?? 0;
  const above = rows.filter((row) => row < first);
  return {
    head: [...titleRows, ...above].sort((one, other) => one - other),
    body: rows.slice(above.length),
  };
}

function rowCopy(index: number, { columns }: PlannedPage, pieces: Pieces): HTMLElement {
  const { element, height, cells } = pieces.rows.get(index)!;
  const copy = element.cloneNode() as HTMLElement;
  copy.style.height = `${height}px`;
  for (const column of columns) {
    const cell = cells.get(column);
    if (!cell) continue; // a merged cell covers it
    pieces.cells += 1;
    if (pieces.cells > mostCells)
      throw new Error(
        "Expanded print output exceeds 150,000 cells. Reduce repeated titles or the print area.",
      );
    copy.append(cell.cloneNode(true));
  }
  return copy;
}

function fillPage(
  chart: HTMLElement,
  { pageWidth, pageHeight }: Pick<WorksheetPrintConfiguration, "pageWidth" | "pageHeight">,
) {
  chart.className = "worksheet-chart-page";
  chart.style.cssText = `break-before:page;break-inside:avoid;margin:0;width:${pageWidth - spare}px;height:${pageHeight - spare}px`;
  // As a part of a line it would make the page overflow into an empty one.
  const drawing = chart.querySelector("svg")!;
  drawing.style.cssText += ";display:block;width:100%;height:100%";
}
