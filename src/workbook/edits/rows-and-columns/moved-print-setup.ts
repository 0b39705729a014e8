// Print settings follow the rows and columns that they name.

import {
  type AxisEdit,
  movedIndex,
  movedSpan,
  worksheetLimits,
} from "../../../formula/rewriting/moved-range";
import type { StoredPrintSetup } from "../../model/print-setup";
import { withChanges } from "../../model/with-changes";
import { lineIndex, lineName } from "./line-name";
import { movedRef } from "./moved-places";

export function movedPrintSetup(setup: StoredPrintSetup, edit: AxisEdit): StoredPrintSetup {
  const { area, repeatRows, repeatColumns, rowBreaks, columnBreaks } = setup;
  const ofAxis: StoredPrintSetup =
    edit.axis === "row"
      ? {
          ...(repeatRows && { repeatRows: movedTitles(repeatRows, edit) }),
          ...(rowBreaks && { rowBreaks: movedBreaks(rowBreaks.map(String), edit).map(Number) }),
        }
      : {
          ...(columnBreaks && { columnBreaks: movedBreaks(columnBreaks, edit) }),
          ...(repeatColumns && { repeatColumns: movedTitles(repeatColumns, edit) }),
        };
  return withChanges(setup, { ...(area && { area: movedRef(area, edit) ?? "" }), ...ofAxis });
}

/** Titles are rows such as "1:2", or columns such as "A" or "A:". */
function movedTitles(lines: string, edit: AxisEdit): string {
  const [first = "", last] = lines.split(":");
  const start = lineIndex(edit.axis, first);
  const moved = movedSpan(start, last ? lineIndex(edit.axis, last) : start, edit);
  return moved ? moved.map((index) => lineName(edit.axis, index)).join(":") : "";
}

/** Each row or column starts a page. The first one always does, so it needs no break. */
function movedBreaks(lines: string[], edit: AxisEdit): string[] {
  return lines.flatMap((line) => {
    const index = movedIndex(lineIndex(edit.axis, line), edit);
    if (!index) return [];
    if (index >= worksheetLimits[edit.axis])
      throw new Error("Page breaks would move outside worksheet limits.");
    return lineName(edit.axis, index);
  });
}
