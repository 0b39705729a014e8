// The row above all cells. It stays in view.

import { memo } from "react";
import { getColName } from "../../../../formula/cell-address";
import { LineEdge } from "./line-edge";
import type { ColumnWindow } from "./sheet-window";

type ColumnLettersProps = {
  columns: ColumnWindow;
  /** The selected columns, without the end. */
  selectedStart: number;
  selectedEnd: number;
  canResize: boolean;
};

export const ColumnLetters = memo(function ColumnLetters(props: ColumnLettersProps) {
  const { columns, selectedStart, selectedEnd, canResize } = props;
  return (
    <thead role="presentation">
      <tr role="row">
        <th className="sheet-corner" role="presentation" aria-hidden="true">
          ▦
        </th>
        {columns.pieces.map(({ start, width }) =>
          start >= columns.start && start < columns.end ? (
            <th
              key={start}
              role="columnheader"
              aria-colindex={start + 1}
              className={
                start >= selectedStart && start < selectedEnd ? "has-selection" : undefined
              }
            >
              {getColName(start)}
              {canResize && <LineEdge axis="column" index={start} size={width} />}
            </th>
          ) : (
            <th key={`from ${start}`} role="presentation" />
          ),
        )}
      </tr>
    </thead>
  );
});
