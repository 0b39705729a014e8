// One row of the worksheet: its number and the cells in view.

import { memo, type CSSProperties } from "react";
import { cellName } from "../../../../formula/cell-address";
import type { SheetValues } from "../values/sheet-values";
import {
  cellPieces,
  wholeCells,
  type ColumnSpan,
  type ColumnWindow,
} from "./geometry/sheet-window";
import { GridCell } from "./grid-cell";

type GridRowProps = {
  values: SheetValues;
  row: number;
  height: number;
  isFrozen: boolean;
  columns: ColumnWindow;
  merges: readonly ColumnSpan[] | undefined;
  /** The selected columns, without the end. */
  selectedStart: number;
  selectedEnd: number;
  /** Those that were cut, likewise. */
  cutStart: number;
  cutEnd: number;
  isCutTop: boolean;
  isCutBottom: boolean;
  activeColumn: number | undefined;
  editedColumn: number | undefined;
  activeId: string;
};

export const GridRow = memo(function GridRow(props: GridRowProps) {
  const { values, row, height, isFrozen, columns, merges, selectedStart, selectedEnd } = props;
  const { activeColumn, editedColumn, activeId } = props;
  const cells = cellPieces(columns, wholeCells(columns, merges, editedColumn));
  return (
    <tr
      role="row"
      aria-rowindex={row + 1}
      className={isFrozen ? "freeze-row" : undefined}
      style={rowStyle(height)}
    >
      <th
        role="rowheader"
        data-row={row}
        className={headingClass(row, selectedStart < selectedEnd)}
      >
        {row + 1}
      </th>
      {cells.map(({ column, span, width, isCell }) =>
        isCell ? (
          <GridCell
            key={column}
            values={values}
            address={cellName(row, column)}
            column={column}
            span={span}
            width={width}
            isSelected={column >= selectedStart && column < selectedEnd}
            cut={cutEdges(props, column, column + span)}
            id={column === activeColumn ? activeId : undefined}
          />
        ) : (
          <td key={`from ${column}`} colSpan={span} role="presentation" />
        ),
      )}
    </tr>
  );
});

/** On which sides of a cell the cut ones end. Nothing for a cell that stays. */
function cutEdges(row: GridRowProps, start: number, end: number): string | undefined {
  const { cutStart, cutEnd, isCutTop, isCutBottom } = row;
  if (start < cutStart || start >= cutEnd) return undefined;
  const edges = [
    isCutTop && "cut-top",
    isCutBottom && "cut-bottom",
    start === cutStart && "cut-left",
    end >= cutEnd && "cut-right",
  ];
  return ["cut", ...edges.filter(Boolean)].join(" ");
}

function headingClass(row: number, hasSelection: boolean): string | undefined {
  const classes = [hasSelection && "has-selection", row + 1 >= 100_000 && "long-number"];
  return classes.filter(Boolean).join(" ") || undefined;
}

/** Texts may not make a row taller. */
function rowStyle(height: number): CSSProperties {
  return { height, "--text-height": `${Math.max(0, height - 1)}px` } as CSSProperties;
}
