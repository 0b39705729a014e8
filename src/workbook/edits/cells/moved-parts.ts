// What belongs to moved cells and to no others goes along with them: merges, rules, tables,
// charts, the filter and the print area. The formulas of rules have followed before.

import { dataRange } from "../../../formula/cell-address";
import { areaText } from "../../../formula/cell-area";
import { type CellsMove, goesAlong, movedArea } from "../../../formula/rewriting/moved-cells";
import type { AutoFilter } from "../../model/data-rules";
import { withChanges, withEntries } from "../../model/with-changes";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";

const lists = ["merges", "validations", "conditionalFormats", "tables", "charts"] as const;

/** A merge is its range alone. */
type Part = string | { ref: string } | AutoFilter;

/** `from` and `to` are the positions of the two worksheets, or twice the same one. */
export function withMovedParts(
  model: WorkbookModel,
  from: number,
  to: number,
  move: CellsMove,
): WorkbookModel {
  const source = model.sheets[from]!;
  if (from === to) return { ...model, sheets: model.sheets.with(from, withinSheet(source, move)) };
  const target = withArrivingParts(model.sheets[to]!, source, move);
  return {
    ...model,
    sheets: model.sheets.with(to, target).with(from, withoutMovedParts(source, move)),
  };
}

function withinSheet(sheet: WorksheetModel, move: CellsMove): WorksheetModel {
  const { printSetup } = sheet;
  const area = printSetup?.area;
  return withChanges(
    withParts(sheet, (part) => (goes(part, move) ? movedPart(part, move) : part)),
    area && goes(area, move) ? { printSetup: { ...printSetup, area: movedRef(area, move) } } : {},
  );
}

/** The worksheet after cells were taken to another one. Its print area stays. */
export function withoutMovedParts(sheet: WorksheetModel, move: CellsMove): WorksheetModel {
  return withParts(sheet, (part) => (goes(part, move) ? undefined : part));
}

function withArrivingParts(
  sheet: WorksheetModel,
  source: WorksheetModel,
  move: CellsMove,
): WorksheetModel {
  const arriving = withParts(source, (part) =>
    goes(part, move) ? movedPart(part, move) : undefined,
  );
  if (arriving.autoFilter && sheet.autoFilter)
    throw new Error("A worksheet can have only one filter. Remove one of the two first.");
  const joined = lists.flatMap((name) => {
    const parts: readonly Part[] = arriving[name] ?? [];
    return parts.length > 0 ? [[name, [...parts, ...(sheet[name] ?? [])]]] : [];
  });
  const { autoFilter = sheet.autoFilter } = arriving;
  return withChanges(sheet, { ...Object.fromEntries(joined), ...(autoFilter && { autoFilter }) });
}

function withParts(
  sheet: WorksheetModel,
  change: (part: Part) => Part | undefined,
): WorksheetModel {
  const { autoFilter } = sheet;
  const changed = lists.flatMap((name) => {
    const parts = sheet[name] as Part[] | undefined;
    return parts ? [[name, withEntries(parts, change)]] : [];
  });
  return withChanges(sheet, {
    ...Object.fromEntries(changed),
    ...(autoFilter && { autoFilter: change(autoFilter) }),
  });
}

function goes(part: Part, move: CellsMove): boolean {
  return goesAlong(move, dataRange(typeof part === "string" ? part : part.ref));
}

function movedPart(part: Part, move: CellsMove): Part {
  if (typeof part === "string") return movedRef(part, move);
  const moved = { ...part, ref: movedRef(part.ref, move) };
  if (!("columns" in moved)) return moved;
  const columns = moved.columns.map((condition) => ({
    ...condition,
    column: condition.column + move.columns,
  }));
  return { ...moved, columns };
}

function movedRef(ref: string, move: CellsMove): string {
  return areaText(movedArea(dataRange(ref), move));
}
