// The grid of the active worksheet. Only the cells in view are in the page: what that is, and
// how large everything is, comes from the pure modules beside this one.

import { type MouseEvent, type PointerEvent, useEffect, useId, useRef } from "react";
import { parseCellRef } from "../../../../formula/cell-address";
import { gridInput } from "../grid-input";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { ColumnLetters } from "./column-letters";
import { GridRow } from "./grid-row";
import { headings } from "./scroll-into-view";
import { sizesFor } from "./sheet-sizes";
import {
  type ColumnSpan,
  type ColumnWindow,
  columnsInView,
  columnWindow,
  rowPieces,
  wholeCells,
} from "./sheet-window";
import { pageHeight } from "./tall-sheet";
import { useComposedText } from "./use-composed-text";
import { useLineSizing } from "./use-line-sizing";
import { sheetHeight, useGridView } from "./use-grid-view";

const noMerges: readonly ColumnSpan[] = [];

export function WorksheetGrid() {
  const workbook = useOpenWorkbook();
  const values = useWorkbook(({ values }) => values);
  const activeCell = useWorkbook(({ activeCell }) => activeCell);
  useWorkbook(({ selection }) => selection);
  const editedCell = useWorkbook(editedAddress);
  const isEditable = useWorkbook(({ isEditable }) => isEditable);
  const grid = useRef<HTMLDivElement>(null);
  const id = useId();
  const [view, follow] = useGridView(grid);
  const sizing = useLineSizing();
  useComposedText(grid);

  useEffect(() => {
    if (editedCell) workbook.scrollCellIntoView(editedCell);
  }, [workbook, editedCell]);

  const { sheet } = values;
  const isTopFrozen = Boolean(sheet.freezeTopRow);
  const sizes = sizesFor(values, activeCell);
  const active = parseCellRef(activeCell)!;
  const edited = editedCell === undefined ? undefined : parseCellRef(editedCell);
  const { start: first, end: last } = workbook.selectedRange;

  const rows = rowPieces(sizes.rows, view, {
    isTopFrozen,
    keptRow: edited?.row,
    shift: view.shift,
  });
  const shownColumns = columnsInView(sizes.columns, view);
  const editedColumn = (row: number) => (row === edited?.row ? edited.col : undefined);
  const whole = rows.flatMap(({ row }) =>
    wholeCells(shownColumns, sizes.merges.get(row) ?? noMerges, editedColumn(row)),
  );
  const columns = useSameWindow(columnWindow(sizes.columns, shownColumns, whole));
  const tableWidth = columns.pieces.reduce((sum, { width }) => sum + width, headings.width);
  const isActiveDrawn =
    rows.some(({ row }) => row === active.row) &&
    columns.pieces.some(({ start }) => start === active.col);
  const activeId = `${id}${activeCell}`;
  const room = pageHeight(sheetHeight(sizes)) - headings.height;
  const drawn = rows.reduce((end, { gap, height }) => end + gap + height, 0);

  return (
    <>
      <div
        ref={grid}
        className="sheet-grid"
        role="grid"
        aria-label={`${sheet.name} spreadsheet`}
        aria-rowcount={sizes.rows.count}
        aria-colcount={sizes.columns.count}
        aria-multiselectable="true"
        aria-readonly={!isEditable}
        aria-activedescendant={isActiveDrawn ? activeId : undefined}
        tabIndex={0}
        onScroll={follow}
        {...gridInput(workbook)}
        {...gridPointer(workbook, sizing)}
      >
        <table className="sheet-table" role="presentation" style={{ width: tableWidth }}>
          <colgroup>
            <col style={{ width: headings.width }} />
            {columns.pieces.map(({ start, width }) => (
              <col key={start} style={{ width }} />
            ))}
          </colgroup>
          <ColumnLetters columns={columns} selectedStart={first.col} selectedEnd={last.col + 1} />
          <tbody role="presentation">
            {rows.map(({ row, height, gap }) => [
              gap > 0 && <Spacer key={`above ${row}`} height={gap} columns={columns} />,
              <GridRow
                key={row}
                values={values}
                row={row}
                height={height}
                isFrozen={isTopFrozen && row === 0}
                columns={columns}
                merges={sizes.merges.get(row) ?? noMerges}
                selectedStart={row >= first.row && row <= last.row ? first.col : 0}
                selectedEnd={row >= first.row && row <= last.row ? last.col + 1 : 0}
                activeColumn={row === active.row ? active.col : undefined}
                editedColumn={editedColumn(row)}
                activeId={activeId}
              />,
            ])}
            {room > drawn && <Spacer key="below" height={room - drawn} columns={columns} />}
          </tbody>
        </table>
      </div>
      {sizing.grip && <SizingLine {...sizing.grip} grid={grid.current!} />}
    </>
  );
}

function SizingLine({ axis, end, grid }: { axis: "row" | "column"; end: number; grid: Element }) {
  const { left, top, width, height } = grid.getBoundingClientRect();
  const place =
    axis === "row"
      ? { left, top: end - 2, width, height: 2 }
      : { left: end - 2, top, width: 2, height };
  return <div className="sizing-line" style={place} />;
}

function Spacer({ height, columns }: { height: number; columns: ColumnWindow }) {
  return (
    <tr className="virtual-spacer" role="presentation" style={{ height }}>
      <td role="presentation" colSpan={columns.pieces.length + 1} />
    </tr>
  );
}

function editedAddress({ cellEdit, sheetIndex }: OpenWorkbook): string | undefined {
  return cellEdit?.sheetIndex === sheetIndex ? cellEdit.address : undefined;
}

/** Rows are drawn again only when the columns in view have really changed. */
function useSameWindow(window: ColumnWindow): ColumnWindow {
  const last = useRef(window);
  const { pieces } = last.current;
  const isSame =
    pieces.length === window.pieces.length &&
    last.current.start === window.start &&
    last.current.end === window.end &&
    pieces.every(({ start, width }, at) => {
      const other = window.pieces[at]!;
      return start === other.start && width === other.width;
    });
  if (!isSame) last.current = window;
  return last.current;
}

/** What the pointer does on cells. In an editor it belongs to the editor. */
function gridPointer(workbook: OpenWorkbook, sizing: ReturnType<typeof useLineSizing>) {
  const onCell = (act: (address: string, event: MouseEvent) => void) => (event: MouseEvent) => {
    const target = event.target as Element;
    const cell = target.closest<HTMLElement>("[data-cell]");
    if (cell && !target.matches("input, textarea")) act(cell.dataset.cell!, event);
  };
  const pressCell = onCell((address, { button, shiftKey }) => {
    if (button === 0) workbook.pressCell(address, shiftKey);
  });
  const openCell = onCell((address) => workbook.openCell(address));
  return {
    onPointerDown(event: PointerEvent) {
      sizing.take(event);
      pressCell(event);
    },
    onPointerMove: sizing.drag,
    onPointerUp: sizing.release,
    // The browser would give the keyboard away and select text.
    onMouseDown: onCell((_, event) => event.preventDefault()),
    onPointerOver: onCell((address, { buttons }) => {
      if (buttons === 1) workbook.dragTo(address);
    }),
    onDoubleClick(event: MouseEvent) {
      sizing.reset(event);
      openCell(event);
    },
  };
}
