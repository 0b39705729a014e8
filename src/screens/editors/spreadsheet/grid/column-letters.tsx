// The row above all cells. It stays in view.

import { memo } from "react";
import { getColName } from "../../../../formula/cell-address";
import type { ColumnWindow } from "./geometry/sheet-window";

type ColumnLettersProps = {
  columns: ColumnWindow;
  /** The selected columns, without the end. */
  selectedStart: number;
  selectedEnd: number;
};

export const ColumnLetters = memo(function ColumnLetters({
  columns,
  selectedStart,
  selectedEnd,
}: ColumnLettersProps) {
  return (
    <thead role="presentation">
      <tr role="row">
        {/* Screen readers count it, as they count the row numbers below it. */}
        <th className="sheet-corner" role="columnheader">
          <span aria-hidden="true">▦</span>
        </th>
        {columns.pieces.map(({ start }) =>
          start >= columns.start && start < columns.end ? (
            <th
              key={start}
              role="columnheader"
              aria-colindex={start + 1}
              data-column={start}
              className={
                start >= selectedStart && start < selectedEnd ? "has-selection" : undefined
              }
            >
              {getColName(start)}
            </th>
          ) : (
            <th key={`from ${start}`} role="presentation" />
          ),
        )}
      </tr>
    </thead>
  );
});
