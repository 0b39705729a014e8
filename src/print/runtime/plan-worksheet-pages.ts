// Decides how the rows and columns of a worksheet are divided into pages, at which scale and
// in which order. Lengths are pixels, and stand unscaled unless something else is said.

import { headingIndex, type WorksheetPrintConfiguration } from "../page/worksheet-configuration";
import { mostPages } from "./most-pages";

export type PageMeasurements = Pick<
  WorksheetPrintConfiguration,
  "columns" | "scaling" | "pageWidth" | "pageHeight"
> &
  Partial<WorksheetPrintConfiguration> & {
    rows: Row[];
    titleRows?: Row[]; // on every page
    titleHeight?: number; // of the worksheet's name, on the first page
  };

export type Row = {
  index: number;
  height: number;
  /** Where a row that is higher than a page may be cut: between lines, from its top. */
  gaps?: number[];
};

/** The part of a row that stands on a page. */
export type RowPart = { row: number; top: number; height: number };

type WorksheetPagePlan = {
  scale: number; // 0.1 to 4
  pages: PlannedPage[];
  across: number; // pages beside one another
  down: number;
};

export type PlannedPage = {
  columns: number[]; // indexes, with the repeated ones at the left
  rows: number[];
  parts: RowPart[]; // of those rows that are on several pages
  titleRows: number[];
  showTitle: boolean;
  reserveTitle: boolean; // its room stays empty: the page beside has it
  offsetX: number; // scaled pixels that centre the content
  offsetY: number;
  band: number; // how many pages stand to the left, and above
  vertical: number;
};

const mostColumns = 50; // these are without headings
const mostRows = 100_000;
const mostTitleRows = 20;
const mostRepeatedColumns = 10;
const mostMerges = 2_000;
const widestMerge = 49; // columns after its first
const spare = 2; // pixels of each page that stay free
const tolerance = 0.001; // pixels
const smallestScale = 0.1;
const bisections = 35;

export function planWorksheetPages(measurements: PageMeasurements): WorksheetPagePlan {
  const sheet = checkedSheet(measurements);
  const { scaling } = sheet;
  if (scaling.mode === "fit") return fittedPlan(sheet);
  const plan = planAt(sheet, scaling.percent / 100);
  if (!plan)
    throw new Error(
      "This scale cannot fit the print titles and individual rows/columns within the 200-page limit. Reduce the scale or print area.",
    );
  return plan;
}

/** As large as possible, but never enlarged. */
function fittedPlan(sheet: Sheet): WorksheetPagePlan {
  const { wide, tall } = sheet.scaling;
  const fits = (scale: number) => {
    const plan = planAt(sheet, scale);
    if (!plan || (wide && plan.across > wide) || (tall && plan.down > tall)) return undefined;
    return plan;
  };
  const full = fits(1);
  if (full) return full;
  let best = fits(smallestScale);
  if (!best)
    throw new Error(
      "The worksheet cannot fit the chosen pages at the minimum 10% scale. Choose more pages or a smaller print area.",
    );
  let tooLarge = 1;
  for (let i = 0; i < bisections; i += 1) {
    const middle = (best.scale + tooLarge) / 2;
    const plan = fits(middle);
    if (plan) best = plan;
    else tooLarge = middle;
  }
  return best;
}

// ── What is planned ──────────────────────────────────────────────────────────

type Sheet = Required<PageMeasurements> & {
  /** Columns that stay together because a merged cell covers them. */
  groups: Columns[];
  repeated: Columns;
};

type Columns = { indexes: number[]; width: number };

function checkedSheet(measurements: PageMeasurements): Sheet {
  const sheet = {
    titleRows: [],
    repeatColumns: [],
    merges: [],
    titleHeight: 0,
    pageOrder: "downThenOver" as const,
    headings: false,
    horizontalCentered: false,
    verticalCentered: false,
    ...measurements,
    // A sheet that is fitted to its pages breaks wherever that needs it.
    rowBreaks: breaksOf(measurements, "rowBreaks"),
    columnBreaks: breaksOf(measurements, "columnBreaks"),
  };
  checkMeasurements(sheet);
  const widths = new Map(sheet.columns.map(({ index, width }) => [index, width]));
  const repeated = {
    indexes: sheet.repeatColumns,
    width: sum(sheet.repeatColumns.map((index) => widths.get(index)!)),
  };
  const groups = groupedColumns(sheet);
  return { ...sheet, repeated, groups };
}

function breaksOf(
  { scaling, ...sheet }: PageMeasurements,
  breaks: "rowBreaks" | "columnBreaks",
): number[] {
  return scaling.mode === "percent" ? (sheet[breaks] ?? []) : [];
}

function groupedColumns({
  columns,
  repeatColumns,
  merges,
  columnBreaks,
}: Required<PageMeasurements>): Columns[] {
  const continued = new Set<number>();
  for (const { first, last } of merges)
    for (let index = first + 1; index <= last; index += 1) continued.add(index);

  const groups: Columns[] = [];
  for (const { index, width } of columns.slice(repeatColumns.length)) {
    const group = groups.at(-1);
    if (!group || !continued.has(index) || group.indexes.at(-1) !== index - 1) {
      groups.push({ indexes: [index], width });
      continue;
    }
    if (columnBreaks.includes(index))
      throw new Error(
        "A column page break cuts through a merged cell. Move the break or change the scale.",
      );
    group.indexes.push(index);
    group.width += width;
  }
  return groups;
}

// ── Checks ───────────────────────────────────────────────────────────────────

function checkMeasurements(sheet: Required<PageMeasurements>) {
  const { columns, rows, titleRows, titleHeight, repeatColumns, merges, headings } = sheet;
  const { pageOrder, horizontalCentered, verticalCentered, pageWidth, pageHeight } = sheet;
  const flags = [headings, horizontalCentered, verticalCentered];
  if (
    (pageOrder !== "downThenOver" && pageOrder !== "overThenDown") ||
    flags.some((flag) => typeof flag !== "boolean")
  )
    throw new Error("Invalid worksheet page-order or centering settings.");

  const extra = headings ? 1 : 0;
  const first = headings ? headingIndex : 0;
  if (
    columns.length < 1 ||
    columns.length > mostColumns + extra ||
    !columns.every(({ index, width }) => isIndex(index, first) && isLength(width)) ||
    !isRising(columns) ||
    rows.length > mostRows ||
    !rows.every(({ index, height }) => isIndex(index, 0) && isLength(height)) ||
    !isRising(rows) ||
    !isLength(pageWidth) ||
    !isLength(pageHeight) ||
    !(Number.isFinite(titleHeight) && titleHeight >= 0)
  )
    throw new Error("Invalid worksheet page measurements.");

  if (
    titleRows.length > mostTitleRows + extra ||
    !titleRows.every(({ index, height }) => isIndex(index, first) && isLength(height)) ||
    repeatColumns.length > mostRepeatedColumns + extra ||
    merges.length > mostMerges ||
    !merges.every(
      ({ first, last }) => isIndex(first, 0) && isIndex(last, first) && last - first <= widestMerge,
    )
  )
    throw new Error("Invalid worksheet title or merged-cell measurements.");

  const leading = [columns[0]?.index, repeatColumns[0], titleRows[0]?.index];
  if (headings && leading.some((index) => index !== headingIndex))
    throw new Error("Worksheet print headings must repeat on every page.");
  if (!Number.isFinite(heightOf(titleRows))) throw new Error("Invalid print title measurements.");
  if (!repeatColumns.every((index, at) => columns[at]?.index === index))
    throw new Error("Repeat leading columns at the left of the print area.");
}

const isIndex = (value: number, least: number) => Number.isInteger(value) && value >= least;
const isLength = (value: number) => Number.isFinite(value) && value > 0;

function isRising(lines: { index: number }[]): boolean {
  return lines.every(({ index }, at) => at === 0 || index > lines[at - 1]!.index);
}

const sum = (lengths: number[]) => lengths.reduce((total, length) => total + length, 0);
const heightOf = (rows: Row[]) => sum(rows.map(({ height }) => height));

// ── A plan at one scale ──────────────────────────────────────────────────────

type Chunk = { rows: number[]; parts: RowPart[]; height: number; hasTitle: boolean };

/** Nothing when something is larger than a page, or when there are too many pages. */
function planAt(sheet: Sheet, scale: number): WorksheetPagePlan | undefined {
  const bands = bandsAt(sheet, scale);
  const chunks = bands && chunksAt(sheet, scale, Math.floor(mostPages / bands.length));
  if (!chunks) return undefined;

  const pages: PlannedPage[] = [];
  for (const [band, columns] of bands.entries()) {
    if (cutsMerge(sheet, columns.indexes)) {
      if (sheet.scaling.mode === "fit") return undefined;
      throw new Error(
        "A repeated column or page boundary cuts through a merged cell. Change the titles or scale.",
      );
    }
    for (const [vertical, chunk] of chunks.entries())
      pages.push(pageOf(sheet, scale, { band, columns, vertical, chunk }));
  }
  if (sheet.pageOrder === "overThenDown")
    pages.sort((one, other) => one.vertical - other.vertical || one.band - other.band);
  return { scale, pages, across: bands.length, down: chunks.length };
}

function pageOf(
  sheet: Sheet,
  scale: number,
  place: { band: number; columns: Columns; vertical: number; chunk: Chunk },
): PlannedPage {
  const { band, columns, vertical, chunk } = place;
  const centred = (page: number, content: number) => Math.max(0, (page - content * scale) / 2);
  return {
    columns: columns.indexes,
    rows: chunk.rows,
    parts: chunk.parts,
    titleRows: sheet.titleRows.map(({ index }) => index),
    showTitle: chunk.hasTitle && band === 0,
    reserveTitle: chunk.hasTitle && band > 0,
    offsetX: sheet.horizontalCentered ? centred(sheet.pageWidth, columns.width) : 0,
    offsetY: sheet.verticalCentered ? centred(sheet.pageHeight, chunk.height) : 0,
    band,
    vertical,
  };
}

/** The columns of the pages beside one another. */
function bandsAt(sheet: Sheet, scale: number): Columns[] | undefined {
  const { repeated, groups, columnBreaks, pageWidth } = sheet;
  const room = (pageWidth - spare) / scale - repeated.width;
  if (room < 0) return undefined;

  const bands: Columns[] = [];
  let free = 0; // of the last band
  let last = headingIndex; // column before
  for (const { indexes, width } of groups) {
    if (width > room + tolerance) return undefined;
    const [first = 0] = indexes;
    const isBroken = columnBreaks.some((column) => column > last && column <= first);
    let band = bands.at(-1);
    if (!band || isBroken || width > free + tolerance) {
      if (bands.length === mostPages) return undefined;
      band = { indexes: [...repeated.indexes], width: repeated.width };
      bands.push(band);
      free = room;
    }
    band.indexes.push(...indexes);
    band.width += width;
    free -= width;
    last = indexes.at(-1)!;
  }
  return bands.length > 0 ? bands : [repeated];
}

/**
 * The rows of the pages below one another. Title rows are part of the height only. A row that is
 * higher than a page begins where it stands, and goes on over the next ones.
 */
function chunksAt(sheet: Sheet, scale: number, most: number): Chunk[] | undefined {
  const { rows, titleRows, titleHeight, rowBreaks, pageHeight } = sheet;
  const room = (pageHeight - spare) / scale;
  const titles = heightOf(titleRows);
  if (titles + titleHeight > room) return undefined;

  const breaks = rowBreaks.toSorted((one, other) => one - other);
  let nextBreak = 0;
  let chunk: Chunk = { rows: [], parts: [], height: titles + titleHeight, hasTitle: true };
  const chunks = [chunk];
  /** False where there may be no more. */
  const beginNextPage = () => {
    if (chunks.length === most) return false;
    chunk = { rows: [], parts: [], height: titles, hasTitle: false };
    chunks.push(chunk);
    return true;
  };
  for (const { index, height, gaps = [] } of rows) {
    let isBroken = false;
    for (; nextBreak < breaks.length && breaks[nextBreak]! <= index; nextBreak += 1)
      isBroken = true;
    const isTooHigh = titles + height > room + tolerance;
    const isFull = !isTooHigh && chunk.height + height > room + tolerance;
    if (chunk.rows.length > 0 && (isBroken || isFull) && !beginNextPage()) return undefined;

    let top = 0; // of what is left of the row
    while (isTooHigh && chunk.height + height - top > room + tolerance) {
      const end = top + room - chunk.height;
      const gap = gaps.findLast((place) => place > top && place <= end + tolerance);
      const isOnFreshPage = chunk.rows.length === 0 && !chunk.hasTitle;
      const cut = gap ?? (isOnFreshPage ? end : top);
      if (cut > top) {
        chunk.rows.push(index);
        chunk.parts.push({ row: index, top, height: cut - top });
        chunk.height += cut - top;
      } else if (isOnFreshPage) return undefined; // titles take the whole page
      top = cut;
      if (!beginNextPage()) return undefined;
    }
    if (chunk.height + height - top > room + tolerance) return undefined;
    chunk.rows.push(index);
    if (top > 0) chunk.parts.push({ row: index, top, height: height - top });
    chunk.height += height - top;
  }
  return chunks;
}

function cutsMerge({ merges }: Sheet, columns: number[]): boolean {
  const shown = new Set(columns);
  return merges.some(({ first, last }) => {
    let covered = 0;
    for (let index = first; index <= last; index += 1) if (shown.has(index)) covered += 1;
    return covered > 0 && covered <= last - first;
  });
}
