// AutoFill: continues starting cells over a larger range that holds them, away from
// one of its edges.

import {
  type CellPosition,
  type CellRectangle,
  cellName,
  dataRange,
} from "../../formula/cell-address";
import type { WorkbookModel, WorksheetCell } from "../model/workbook-model";
import { type AutoFillType, autoFillTypes } from "./autofill-types";
import { type FillProgress, worksheetFillArea } from "./fill-area";
import { contentCopier, copiedCells, formattedCell, withFilledCells } from "./filled-cells";
import { flashFillWorksheet } from "./flash-fill-worksheet";
import { laneGenerator } from "./autofill/lane-generator";
import { rangeLanes } from "./lanes";
import { numberSeriesKind, classify } from "./autofill/seed-class";
import { type SeedCells, seedPlace } from "./autofill/seed-place";
import { checkedSeriesNumber } from "./series-numbers";

type AutoFillOptions = FillProgress & {
  type?: AutoFillType;
  onWork?: () => void; // at each step of a Flash Fill
};

export function autoFillWorksheet(
  model: WorkbookModel,
  index: number,
  sourceRef: string,
  destinationRef: string,
  { type = "default", onCell, onWork }: AutoFillOptions = {},
): WorkbookModel {
  if (!autoFillTypes.some(({ key }) => key === type))
    throw new Error("Choose a supported AutoFill type.");
  const { area, sheet } = worksheetFillArea(model, index, destinationRef);
  const source = dataRange(sourceRef);
  const axis = fillAxis(source, area);
  if (type === "flash")
    return flashFillWorksheet(model, index, destinationRef, { onCell, onWork }).model;

  const count = source.end[axis] - source.start[axis] + 1;
  const before = source.start[axis] - area.start[axis]; // cells of a lane before its seeds
  const lanes = rangeLanes(area, axis === "row" ? "columns" : "rows").map((positions) => {
    const seedPositions = positions.slice(before, before + count);
    const seeds = seedPositions.map(({ row, col }) => sheet.cells[cellName(row, col)]);
    return { positions, seedPositions, seeds };
  });
  const copyFlags = repeatedNumbers(lanes.map(({ seeds }) => seeds));
  const cells = copiedCells(sheet.cells);
  const copiedContent = contentCopier("AutoFill of");

  for (const [at, { positions, seedPositions, seeds }] of lanes.entries()) {
    const generate = laneGenerator(seeds, type, model.date1904 === true, copyFlags[at]);
    for (const [place, target] of positions.entries()) {
      const position = place - before;
      if (position >= 0 && position < count) continue;
      onCell?.();
      const { cell: seed, value, type: valueType } = generate(position);
      const { phase } = seedPlace(position, count);
      const address = cellName(target.row, target.col);
      const old = sheet.cells[address];
      const content =
        type === "formats"
          ? withoutFormat(old)
          : value === undefined
            ? copiedContent(seed, seedPositions[phase], target)
            : generatedContent(value, valueType);
      const cell = formattedCell(content, (type === "values" ? old : seeds[phase])?.format);
      if (Object.keys(cell).length > 0) cells[address] = cell;
      else delete cells[address];
    }
  }
  return withFilledCells(model, index, cells, "AutoFill");
}

/** Along which the fill runs: "row" for down and up, "col" for right and left. */
function fillAxis(source: CellRectangle, destination: CellRectangle): keyof CellPosition {
  const starts = (axis: keyof CellPosition) => source.start[axis] === destination.start[axis];
  const ends = (axis: keyof CellPosition) => source.end[axis] === destination.end[axis];
  const isInside = (axis: keyof CellPosition) =>
    source.start[axis] >= destination.start[axis] && source.end[axis] <= destination.end[axis];
  if (!isInside("row") || !isInside("col"))
    throw new Error("The AutoFill destination must include all starting cells.");
  if (starts("col") && ends("col") && (starts("row") || ends("row"))) return "row";
  if (starts("row") && ends("row") && (starts("col") || ends("col"))) return "col";
  throw new Error("Extend the starting cells from one edge in a single direction.");
}

/**
 * Tells for each seed of each lane whether it repeats when it stands alone. Numbers of
 * one kind that stand side by side do, as does a single starting cell.
 */
function repeatedNumbers(lanes: readonly SeedCells[]): boolean[][] {
  const isSingle = lanes.length === 1 && lanes[0].length === 1;
  const flags = lanes.map((seeds) => seeds.map(() => isSingle));
  for (const phase of lanes[0].keys()) {
    let run: { kind: string | undefined; lane: number } | undefined;
    for (const [lane, seeds] of lanes.entries()) {
      const { kind: seedKind } = classify(seeds[phase]);
      if (seedKind === "blank") continue;
      const kind = seedKind === "number" ? numberSeriesKind(seeds[phase]?.format) : undefined;
      if (kind && kind === run?.kind) flags[run.lane][phase] = flags[lane][phase] = true;
      run = { kind, lane };
    }
  }
  return flags;
}

function generatedContent(value: number | string, type: "text" | undefined): WorksheetCell {
  const content = typeof value === "number" ? checkedSeriesNumber(value) : value;
  return type ? { value: content, type } : { value: content };
}

function withoutFormat(cell: WorksheetCell | undefined): WorksheetCell {
  const { format: _, ...content } = cell ?? {};
  return content;
}
