// The first cells of the active worksheet.

import { memo, useEffect, useRef } from "react";
import { cellName, getColName, parseCellRef } from "../../../../formula/cell-address";
import { CellEditor } from "../cell-editor";
import { gridInput } from "../grid-input";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

const rows = Array.from({ length: 100 }, (_, row) => row);
const columns = Array.from({ length: 26 }, (_, col) => col);

export function WorksheetGrid() {
  const workbook = useOpenWorkbook();
  const name = useWorkbook(({ sheet }) => sheet.name);
  const grid = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const element = grid.current!;
    workbook.grid = {
      focus: () => element.focus({ preventScroll: true }),
      scrollCellIntoView: (address) =>
        element.querySelector(`[data-cell="${address}"]`)?.scrollIntoView({ block: "nearest" }),
    };
    return () => void (workbook.grid = null);
  }, [workbook]);

  return (
    <div
      ref={grid}
      className="sheet-grid"
      role="grid"
      aria-label={`${name} spreadsheet`}
      tabIndex={0}
      {...gridInput(workbook)}
    >
      <table className="sheet-table">
        <thead>
          <tr>
            <th className="sheet-corner">▦</th>
            {columns.map((col) => (
              <th key={col}>{getColName(col)}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={row}>
              <th>{row + 1}</th>
              {columns.map((col) => (
                <GridCell key={col} address={cellName(row, col)} />
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

const GridCell = memo(function GridCell({ address }: { address: string }) {
  const workbook = useOpenWorkbook();
  const text = useWorkbook(({ values }) => values.text(address));
  const isActive = useWorkbook(({ activeCell }) => activeCell === address);
  const isSelected = useWorkbook(({ selectedRange: { start, end } }) => {
    const { row, col } = parseCellRef(address)!;
    return row >= start.row && row <= end.row && col >= start.col && col <= end.col;
  });
  const isEdited = useWorkbook(
    ({ cellEdit, sheetIndex }) =>
      cellEdit?.address === address && cellEdit.sheetIndex === sheetIndex,
  );
  const label = `${workbook.sheet.name} ${address}`;
  return (
    <td
      role="gridcell"
      aria-label={label}
      aria-selected={isSelected}
      data-cell={address}
      className={isActive ? "active-cell" : isSelected ? "range-selected" : undefined}
      onPointerDown={(event) => {
        if ((event.target as Element).matches("textarea")) return;
        event.preventDefault();
        workbook.pressCell(address, event.shiftKey);
      }}
      onPointerEnter={(event) => event.buttons === 1 && workbook.dragTo(address)}
      onDoubleClick={() => workbook.openCell(address)}
    >
      {isEdited ? <CellEditor label={`Edit ${label}`} /> : text}
    </td>
  );
});
