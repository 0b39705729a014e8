// The formula of a rule is written for the first cell of its range and holds, moved
// along, for all the others. So it must not die with the row or column of that cell.

import { cellName, dataRange } from "../../../formula/cell-address";
import { type AxisEdit, movedIndex } from "../../../formula/rewriting/moved-range";
import { relativeFormula } from "../../../formula/rewriting/relative-formula";
import { moveReferences } from "../../../formula/rewriting/worksheet-references";

/** Some of the rule's range remains. */
export function movedRuleFormula(
  ref: string,
  formula: string,
  sheet: string,
  edit: AxisEdit,
): string {
  const { start, end } = dataRange(ref);
  const side = edit.axis === "row" ? "row" : "col";
  const address = (index: number) =>
    side === "row" ? cellName(index, start.col) : cellName(start.row, index);
  /** What the formula reads at a cell of the range, there and afterwards. */
  const seenFrom = (index: number) =>
    moveReferences(
      relativeFormula(formula, address(start[side]), address(index)),
      sheet,
      sheet,
      edit,
    );

  let first = start[side];
  while (movedIndex(first, edit) === undefined) first++;
  const text = seenFrom(first);
  if (!text.includes("#REF!")) return text;

  // A rule such as =A3>A2 loses only what its first cell was compared with. The cells
  // behind the deleted ones still know what it means.
  const next = edit.changes.reduce((index, { count }) => index + count, first);
  const movedNext = movedIndex(next, edit);
  if (next > end[side] || movedNext === undefined) return text;
  const whole = relativeFormula(
    seenFrom(next),
    address(movedNext),
    address(movedIndex(first, edit)!),
  );
  return whole.includes("#REF!") ? text : whole;
}
