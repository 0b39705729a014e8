// Puts cells elsewhere, as cutting and pasting does: with their formats and notes, with what
// belongs to them alone, and with all references to them. Either all of it can follow, or
// nothing changes.

import {
  type CellRectangle,
  cellName,
  dataRange,
  isOnGrid,
  parseCellRef,
} from "../../../formula/cell-address";
import { isWithin, rangeSize, rangesOverlap } from "../../../formula/cell-area";
import { sheetQualifier } from "../../../formula/formula-scanner";
import {
  type CellsMove,
  everyCell,
  followMovedCells,
  goesAlong,
  movedArea,
} from "../../../formula/rewriting/moved-cells";
import { checkMerges } from "../../gate/check-merges";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { withChanges } from "../../model/with-changes";
import { type NamedRange, withFollowedReferences } from "../followed-references";
import { cellRange } from "../selection/cell-range";
import { hidesRows } from "../selection/hides-rows";
import { withRenamedHeadings } from "../tables/renamed-headings";
import { withSheet } from "../with-sheet";
import { checkEntries } from "./entered-cells";
import { formulaForAnyPlace } from "./formula-for-any-place";
import { checkHiddenCells, mergeAt } from "./merged-cells";
import { withMovedParts, withoutMovedParts } from "./moved-parts";
import { withCells } from "./with-cells";

/** `cell` becomes the new place of the first one. */
export function moveCells(
  model: WorkbookModel,
  from: { sheetIndex: number; selection: string },
  to: { sheetIndex: number; cell: string },
): WorkbookModel {
  const area = movableArea(model, from.sheetIndex, from.selection);
  const source = model.sheets[from.sheetIndex]!;
  const target = model.sheets[to.sheetIndex];
  const first = parseCellRef(to.cell);
  if (!target) throw new Error("Choose a worksheet.");
  if (!first || !isOnGrid(first)) throw new Error("Select a cell first.");
  const move: CellsMove = {
    sheet: source.name,
    area,
    toSheet: target.name,
    rows: first.row - area.start.row,
    columns: first.col - area.start.col,
  };
  const newArea = movedArea(area, move);
  if (!isOnGrid(newArea.end)) throw new Error("Paste exceeds worksheet boundaries.");
  checkRowsShow(model, target, newArea);

  const followed = withFollowedCells(model, move);
  const put = new Map(
    storedCells(followed, from.sheetIndex, area).map(({ cell, row, col }) => [
      cellName(row + move.rows, col + move.columns),
      cell,
    ]),
  );
  const left = withoutCells(followed, from.sheetIndex, area);
  const filled = withCells(withoutCells(left, to.sheetIndex, newArea), to.sheetIndex, put);
  checkEntries(filled, to.sheetIndex, put.keys());
  const moved = withMovedParts(filled, from.sheetIndex, to.sheetIndex, move);
  const sheet = moved.sheets[to.sheetIndex]!;
  checkMerges(sheet.merges);
  checkHiddenCells(sheet, put);
  const before = withSheet(followed, from.sheetIndex, (sheet) => withoutMovedParts(sheet, move));
  return withRenamedHeadings(before, moved, to.sheetIndex, put);
}

/** The selected cells, or the reason why they can't be moved. Merged cells are selected by their first one. */
export function movableArea(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
): CellRectangle {
  const sheet = model.sheets[sheetIndex];
  if (!sheet) throw new Error("Choose a worksheet.");
  const { start, end, count } = cellRange(selection);
  const area = (count === 1 && mergeAt(sheet.merges, start)) || { start, end };
  for (const merge of (sheet.merges ?? []).map(dataRange))
    if (rangesOverlap(merge, area) && !(isWithin(area, merge.start) && isWithin(area, merge.end)))
      throw new Error("Select all of the merged cells to cut them.");
  checkRowsShow(model, sheet, area);
  return area;
}

function withoutCells(model: WorkbookModel, sheetIndex: number, area: CellRectangle) {
  const cells = storedCells(model, sheetIndex, area);
  return withCells(model, sheetIndex, new Map(cells.map(({ address }) => [address, undefined])));
}

function storedCells({ sheets }: WorkbookModel, sheetIndex: number, area: CellRectangle) {
  return Object.entries(sheets[sheetIndex]!.cells).flatMap(([address, cell]) => {
    const place = parseCellRef(address)!;
    return isWithin(area, place) ? { address, cell, ...place } : [];
  });
}

function checkRowsShow(model: WorkbookModel, sheet: WorksheetModel, area: CellRectangle) {
  if (hidesRows(model, sheet, area))
    throw new Error("Cells can't be moved across rows that the filter hides. Copy them instead.");
}

/** The cells are still in their old places, but all references mean the new ones. */
function withFollowedCells(model: WorkbookModel, move: CellsMove): WorkbookModel {
  const textForAnyPlace = formulaForAnyPlace(model, move);
  const followRange = ({ sheet, ref }: NamedRange): NamedRange => {
    const text = followMovedCells(ref, sheet, move);
    const to = sheetQualifier(text, 0);
    return to ? { sheet: to.sheet, ref: text.slice(to.end) } : { sheet, ref: text };
  };
  return withFollowedReferences(model, {
    formula(formula, { name: sheet }, cell, ruleRange) {
      const area = dataRange(ruleRange ?? cell);
      const { rows, columns } = rangeSize(area);
      const reach = { rows: rows - 1, columns: columns - 1 };
      if (sheet !== move.sheet || !goesAlong(move, area))
        return followMovedCells(formula, sheet, move, { reach });
      const text = textForAnyPlace(formula, { sheet, cell, isRule: !!ruleRange });
      return followMovedCells(text, sheet, move, { newSheet: move.toSheet, reach });
    },
    nameFormula: (formula, sheet) => followMovedCells(formula, sheet, move, { reach: everyCell }),
    nameRange: followRange,
    summary: (source) =>
      typeof source.ref === "string" ? withChanges(source, followRange(source)) : source,
  });
}
