// Which rows and columns of a worksheet are drawn: those in view with a small margin around
// them. Everything else is empty room of the right size. Cells that must be whole, because
// they are merged or edited, are drawn also where they reach out of view.

import type { CellPosition } from "../../../../../formula/cell-address";
import { headings, sheetHeight } from "./headings";
import { lineAt, sizeOf, startOf, type Lines } from "./lines";
import type { SheetSizes } from "./sheet-sizes";
import { pageHeight } from "./tall-sheet";

/** What shows of the worksheet, in its pixels. */
export type View = { top: number; left: number; width: number; height: number };

/** A drawn row, and the empty room before it. */
type RowPiece = { readonly row: number; readonly height: number; readonly gap: number };

const rowsAbove = 3;
const rowsBelow = 5;
const roomAtRight = 200;

/** Everything that is drawn. */
type SheetWindow = {
  readonly rows: readonly RowPiece[];
  readonly columns: ColumnWindow;
  readonly roomBelow: number;
};

type WindowOptions = {
  /** The first row stays in view. */
  isTopFrozen: boolean;
  /** Drawn wherever it is, because it is edited. */
  edited?: CellPosition | undefined;
};

export function sheetWindow(
  sizes: SheetSizes,
  view: View & { shift: number },
  { isTopFrozen, edited }: WindowOptions,
): SheetWindow {
  const rows = rowPieces(sizes.rows, view, {
    isTopFrozen,
    keptRow: edited?.row,
    shift: view.shift,
  });
  const inView = columnsInView(sizes.columns, view);
  const whole = rows.flatMap(({ row }) =>
    wholeCells(inView, sizes.merges.get(row), row === edited?.row ? edited.col : undefined),
  );
  const drawn = rows.reduce((end, { gap, height }) => end + gap + height, 0);
  return {
    rows,
    columns: columnWindow(sizes.columns, inView, whole),
    roomBelow: Math.max(0, pageHeight(sheetHeight(sizes.rows)) - headings.height - drawn),
  };
}

// --- Rows ---------------------------------------------------------------------

type RowOptions = {
  /** The first row stays in view. */
  isTopFrozen: boolean;
  /** Drawn wherever it is, because it is edited: also where the filter hides it by now. */
  keptRow?: number | undefined;
  /** How far the page has moved up against the worksheet: see tall-sheet. */
  shift?: number;
};

export function rowPieces(rows: Lines, view: View, options: RowOptions): RowPiece[] {
  const { isTopFrozen, keptRow, shift = 0 } = options;
  const drawn = new Set(rowsInView(rows, view));
  if (isTopFrozen) drawn.add(0);
  if (keptRow !== undefined) drawn.add(keptRow);

  let end = 0;
  return [...drawn]
    .sort((a, b) => a - b)
    .map((row) => ({ row, height: sizeOf(rows, row) || (row === keptRow ? rows.size : 0) }))
    .filter(({ height }) => height > 0)
    .map(({ row, height }) => {
      const start = Math.max(end, startOf(rows, row) - shift);
      const piece = { row, height, gap: start - end };
      end = start + height;
      return piece;
    });
}

/** Steps from row to row that shows, however many the filter hides between them. */
function rowsInView(rows: Lines, { top, height }: View): number[] {
  let row = lineAt(rows, top);
  for (let step = 0; step < rowsAbove && startOf(rows, row) > 0; step++)
    row = lineAt(rows, startOf(rows, row) - 1);

  const drawn: number[] = [];
  for (let below = 0; below < rowsBelow;) {
    drawn.push(row);
    const end = startOf(rows, row + 1);
    const next = lineAt(rows, end);
    if (next <= row) break;
    row = next;
    if (end > top + height) below++;
  }
  return drawn;
}

// --- Columns ------------------------------------------------------------------

/** The drawn columns, without the end. */
export type ColumnSpan = { readonly start: number; readonly end: number };

/** One column that is drawn, or several that are not. */
type ColumnPiece = ColumnSpan & { readonly width: number };

export type ColumnWindow = ColumnSpan & {
  /** All columns of the worksheet, from left to right. */
  readonly pieces: readonly ColumnPiece[];
};

/** A cell or a gap in one row, and how many pieces it spans. */
type CellPiece = {
  readonly column: number;
  readonly span: number;
  readonly width: number;
  readonly isCell: boolean;
};

export function columnsInView(columns: Lines, { left, width }: View): ColumnSpan {
  return {
    start: Math.max(0, lineAt(columns, left) - 1),
    end: lineAt(columns, left + width + roomAtRight) + 1,
  };
}

/** `whole` are the cells that drawn rows show over several columns or out of view. */
export function columnWindow(
  columns: Lines,
  view: ColumnSpan,
  whole: readonly ColumnSpan[],
): ColumnWindow {
  const edges = new Set([0, columns.count]);
  for (let column = view.start; column <= view.end; column++) edges.add(column);
  for (const { start, end } of whole) {
    edges.add(Math.min(start, columns.count));
    edges.add(Math.min(end, columns.count));
  }
  const [first, ...others] = [...edges].sort((a, b) => a - b);
  let start = first!;
  const pieces = others.map((end) => {
    const piece = { start, end, width: startOf(columns, end) - startOf(columns, start) };
    start = end;
    return piece;
  });
  return { ...view, pieces };
}

/** The merges that show, and the cell that is edited wherever it is. */
export function wholeCells(
  view: ColumnSpan,
  merges: readonly ColumnSpan[] = [],
  keptColumn?: number,
): readonly ColumnSpan[] {
  const shown = merges.filter(
    ({ start, end }) => (start < view.end && end > view.start) || start === keptColumn,
  );
  return keptColumn === undefined || shown.some(({ start }) => start === keptColumn)
    ? shown
    : [...shown, { start: keptColumn, end: keptColumn + 1 }];
}

/** What stands in one row, from left to right. */
export function cellPieces(
  { start: firstShown, end: endShown, pieces }: ColumnWindow,
  whole: readonly ColumnSpan[],
): CellPiece[] {
  const wholeEnds = new Map(whole.map(({ start, end }) => [start, end]));
  const isGap = ({ start }: ColumnPiece) =>
    !wholeEnds.has(start) && (start < firstShown || start >= endShown);

  const cells: CellPiece[] = [];
  for (let at = 0; at < pieces.length;) {
    const column = pieces[at]!.start;
    const isCell = !isGap(pieces[at]!);
    const wholeEnd = wholeEnds.get(column) ?? 0;
    const belongs = (piece: ColumnPiece) => (isCell ? piece.start < wholeEnd : isGap(piece));
    let { width } = pieces[at]!;
    let next = at + 1;
    for (; next < pieces.length && belongs(pieces[next]!); next++) width += pieces[next]!.width;
    cells.push({ column, span: next - at, width, isCell });
    at = next;
  }
  return cells;
}
