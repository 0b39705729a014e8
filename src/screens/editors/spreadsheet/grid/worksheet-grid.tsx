// The grid of the active worksheet. Only the cells in view are in the page: what that is, and
// how large everything is, comes from the pure functions in `geometry`.

import { useId, useLayoutEffect, useRef, useState } from "react";
import { dataRange, parseCellRef } from "../../../../formula/cell-address";
import type { SelectedRange } from "../../../../workbook/edits/selection/cell-range";
import { useToday } from "../../../today";
import { onOfficeFontsLoaded } from "../../fonts-loaded";
import type { OpenWorkbook } from "../open-workbook";
import { CellEditor } from "../typing/cell-editor";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { ColumnLetters } from "./column-letters";
import { headings } from "./geometry/headings";
import { sizeOf } from "./geometry/lines";
import { sizesFor } from "./geometry/sheet-sizes";
import { sheetWindow, type ColumnWindow } from "./geometry/sheet-window";
import { LoadedFonts } from "./grid-cell";
import { gridInput } from "./grid-input";
import { GridRow } from "./grid-row";
import { useGridPointer } from "./use-grid-pointer";
import { useGridView } from "./use-grid-view";
import { useLineSizing } from "./use-line-sizing";

export function WorksheetGrid() {
  useToday(); // with which other values come
  const workbook = useOpenWorkbook();
  const values = useWorkbook(({ values }) => values);
  const activeCell = useWorkbook(({ activeCell }) => activeCell);
  const selected = useWorkbook(({ selectedRange }) => selectedRange, isSameRange);
  const cutRange = useWorkbook(({ cut, sheetIndex }) =>
    cut?.sheetIndex === sheetIndex ? cut.ref : undefined,
  );
  const editedCell = useWorkbook(editedAddress);
  const isEditable = useWorkbook(({ isEditable }) => isEditable);
  const grid = useRef<HTMLDivElement>(null);
  const editor = useRef<HTMLTextAreaElement>(null);
  const id = useId();
  const [view, follow] = useGridView(grid, editor);
  const sizing = useLineSizing();
  const pointer = useGridPointer(grid, sizing);
  const [fonts, setFonts] = useState(0);

  useLayoutEffect(() => onOfficeFontsLoaded(() => setFonts((count) => count + 1)), []);

  // At once: the browser would do it with the second letter. A cell that shows in part moves no
  // further than needed, or the worksheet would jump from under the pointer.
  useLayoutEffect(() => {
    if (!editedCell) return;
    if (isPartInSight(editor.current!))
      editor.current!.scrollIntoView({ block: "nearest", inline: "nearest" });
    else workbook.scrollCellIntoView(editedCell);
  }, [workbook, editedCell]);

  const { sheet } = values;
  const cut = cutRange === undefined ? undefined : dataRange(cutRange);
  const isTopFrozen = Boolean(sheet.freezeTopRow);
  const sizes = sizesFor(values, activeCell);
  const active = parseCellRef(activeCell)!;
  const edited = editedCell === undefined ? undefined : parseCellRef(editedCell);
  const {
    rows,
    columns: newColumns,
    roomBelow,
  } = sheetWindow(sizes, view, { isTopFrozen, edited });
  const columns = useSameColumns(newColumns);

  // Whoever looks around while he types goes on in his cell, and not below the headings.
  const coveredTop =
    headings.height + (isTopFrozen && edited?.row !== 0 ? sizeOf(sizes.rows, 0) : 0);
  const scrollPadding = edited && `${coveredTop}px 0 0 ${headings.width}px`;

  const activeId = `${id}${activeCell}`;
  const isActiveDrawn =
    rows.some(({ row }) => row === active.row) &&
    columns.pieces.some(({ start }) => start === active.col);
  const selectedStart = selected.start.col;
  const selectedEnd = selected.end.col + 1;

  return (
    <LoadedFonts value={fonts}>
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
        style={{ scrollPadding }}
        onFocus={({ target }) =>
          target === grid.current && editor.current!.focus({ preventScroll: true })
        }
        onScroll={follow}
        {...gridInput(workbook)}
        {...pointer}
      >
        <table className="sheet-table" role="presentation" style={{ width: tableWidth(columns) }}>
          <colgroup>
            <col style={{ width: headings.width }} />
            {columns.pieces.map(({ start, width }) => (
              <col key={start} style={{ width }} />
            ))}
          </colgroup>
          <ColumnLetters
            columns={columns}
            selectedStart={selectedStart}
            selectedEnd={selectedEnd}
          />
          <tbody role="presentation">
            {rows.flatMap(({ row, height, gap }, at) => {
              const isSelected = row >= selected.start.row && row <= selected.end.row;
              const isCut = cut && row >= cut.start.row && row <= cut.end.row;
              return [
                gap > 0 && <Spacer key={`gap ${at}`} height={gap} columns={columns} />,
                <GridRow
                  key={row}
                  values={values}
                  row={row}
                  height={height}
                  isFrozen={isTopFrozen && row === 0}
                  columns={columns}
                  merges={sizes.merges.get(row)}
                  selectedStart={isSelected ? selectedStart : 0}
                  selectedEnd={isSelected ? selectedEnd : 0}
                  cutStart={isCut ? cut.start.col : 0}
                  cutEnd={isCut ? cut.end.col + 1 : 0}
                  isCutTop={row === cut?.start.row}
                  isCutBottom={row === cut?.end.row}
                  activeColumn={row === active.row ? active.col : undefined}
                  editedColumn={row === edited?.row ? edited.col : undefined}
                  activeId={activeId}
                />,
              ];
            })}
            {roomBelow > 0 && <Spacer key="below" height={roomBelow} columns={columns} />}
          </tbody>
        </table>
        <CellEditor
          ref={editor}
          activeId={isActiveDrawn ? activeId : undefined}
          corner={{ left: view.left, top: view.top - view.shift }}
        />
      </div>
      {sizing.grip && <SizingLine {...sizing.grip} grid={grid.current!} />}
    </LoadedFonts>
  );
}

function Spacer({ height, columns }: { height: number; columns: ColumnWindow }) {
  return (
    <tr className="virtual-spacer" role="presentation" style={{ height }}>
      <td role="presentation" colSpan={columns.pieces.length + 1} />
    </tr>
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

function isPartInSight(editor: Element): boolean {
  const { left, right, top, bottom } = editor.getBoundingClientRect();
  const isThere = (x: number, y: number) => document.elementFromPoint(x, y) === editor;
  return isThere(left + 1, top + 1) || isThere(right - 1, bottom - 1);
}

const tableWidth = ({ pieces }: ColumnWindow) =>
  pieces.reduce((sum, { width }) => sum + width, headings.width);

function editedAddress({ cellEdit, sheetIndex }: OpenWorkbook): string | undefined {
  return cellEdit?.sheetIndex === sheetIndex ? cellEdit.address : undefined;
}

function isSameRange(one: SelectedRange, other: SelectedRange): boolean {
  return (["start", "end"] as const).every(
    (corner) => one[corner].row === other[corner].row && one[corner].col === other[corner].col,
  );
}

/** Rows are drawn again only when the columns in view have really changed. */
function useSameColumns(columns: ColumnWindow): ColumnWindow {
  const last = useRef(columns);
  const { start, end, pieces } = last.current;
  const isSame =
    start === columns.start &&
    end === columns.end &&
    pieces.length === columns.pieces.length &&
    pieces.every((piece, at) => {
      const other = columns.pieces[at]!;
      return piece.start === other.start && piece.width === other.width;
    });
  if (!isSame) last.current = columns;
  return last.current;
}
