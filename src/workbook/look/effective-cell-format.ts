// How a cell looks in the end: the style of its table, then its own format, then
// every conditional format that applies to its value.

import { isWithin } from "../../formula/cell-area";
import { dataRange, parseCellRef, type CellRectangle } from "../../formula/cell-address";
import type {
  ColorScaleRule,
  ConditionalFormatRule,
  DataBarRule,
  IconSetRule,
} from "../model/data-rules";
import type { CellFormat, WorksheetCell, WorksheetModel } from "../model/workbook-model";
import { matchesComparison } from "../rules/comparison";
import { visualThresholds } from "../rules/thresholds";
import { ruleMatches, type CellEvaluator } from "./formula-rule";
import { limitsFor, visualNumber } from "./visual-limits";
import { worksheetIcon, type WorksheetIcon } from "./worksheet-icons";

export type EffectiveCellFormat = CellFormat & {
  icon?: WorksheetIcon;
  dataBar?: DataBar;
};

/** All but the colour in percent: the value's place, and the stretch of the cell that is filled. */
type DataBar = { color: string; percent: number; start: number; end: number };

const tableHeading: CellFormat = { bold: true, color: "#ffffff", fill: "#285d9a" };
const tableStripes: CellFormat[] = [{ fill: "#ffffff" }, { fill: "#e9f0f9" }];

/** `value` is what the cell shows: a formula's result, the empty text for an empty cell. */
export function effectiveCellFormat(
  sheet: WorksheetModel,
  address: string,
  value: unknown,
  evaluate?: CellEvaluator,
  defaultFormat?: CellFormat,
): EffectiveCellFormat {
  const place = parseCellRef(address)!;
  const holdsCell = ({ range }: { range: CellRectangle }) => isWithin(range, place);

  const { tables, rules } = rangesOf(sheet);
  const cell = sheet.cells[address];
  const table = tables.find(holdsCell);
  // Only rules give these. In a stranger's file, a cell may have unchecked ones.
  const {
    icon: _,
    dataBar: __,
    ...format
  }: EffectiveCellFormat = {
    ...defaultFormat,
    ...(table && tableStyle(place.row - table.range.start.row)),
    ...cell?.format,
  };

  // The last rule goes first, so that what an earlier one sets stays.
  for (let index = rules.length - 1; index >= 0; index--)
    if (holdsCell(rules[index])) Object.assign(format, lookOf(rules[index].rule));
  return format;

  function lookOf(rule: ConditionalFormatRule): EffectiveCellFormat | undefined {
    if (rule.kind === "formula")
      return ruleMatches(rule, address, evaluate) ? rule.format : undefined;
    if (rule.kind === undefined)
      return matchesComparison(value, rule.operator, rule.values) ? rule.format : undefined;

    const number = isPlainText(cell) ? undefined : visualNumber(value, cell);
    if (number === undefined) return undefined;
    const limits = limitsFor(sheet, rule, evaluate);
    if (rule.kind === "iconSet") return iconLook(rule, limits, number);
    if (descends(limits)) return undefined;
    return rule.kind === "dataBar"
      ? barLook(rule, limits, number)
      : scaleLook(rule, limits, number);
  }
}

/** Of a formula, the stored type tells only what its last result was. */
const isPlainText = (cell?: WorksheetCell) => cell?.type === "text" && !cell.formula;

type RangesOfSheet = {
  tables: { range: CellRectangle }[];
  rules: { range: CellRectangle; rule: ConditionalFormatRule }[];
};

/** Read once for each worksheet record, not once for each cell. */
const knownRanges = new WeakMap<WorksheetModel, RangesOfSheet>();

function rangesOf(sheet: WorksheetModel): RangesOfSheet {
  const known = knownRanges.get(sheet);
  if (known) return known;
  const ranges = {
    tables: (sheet.tables ?? []).map(({ ref }) => ({ range: dataRange(ref) })),
    rules: (sheet.conditionalFormats ?? []).map((rule) => ({ range: dataRange(rule.ref), rule })),
  };
  knownRanges.set(sheet, ranges);
  return ranges;
}

function tableStyle(rowInTable: number): CellFormat {
  return rowInTable === 0 ? tableHeading : tableStripes[rowInTable % 2];
}

const descends = (limits: number[]) =>
  limits.some((limit, index) => index > 0 && limit < limits[index - 1]);

function iconLook(
  rule: IconSetRule,
  limits: number[],
  number: number,
): EffectiveCellFormat | undefined {
  // The lowest icon begins nowhere, so its own limit plays no part.
  if (descends(limits.slice(1))) return undefined;
  const thresholds = visualThresholds(rule);
  const reaches = (limit: number, index: number) =>
    thresholds[index].gte === false ? number > limit : number >= limit;
  const level = limits.findLastIndex((limit, index) => index === 0 || reaches(limit, index));
  return { icon: worksheetIcon(rule, level) };
}

/** The bar grows from zero, towards the left for negative values. */
function barLook(rule: DataBarRule, limits: number[], number: number): EffectiveCellFormat {
  const low = Math.min(0, limits[0]);
  const high = Math.max(0, limits[1]);
  const percentOf = (value: number) =>
    high === low ? 0 : clamp((100 * (value - low)) / (high - low), 0, 100);
  const percent = percentOf(number);
  const zero = percentOf(0);
  return {
    dataBar: {
      color: rule.colors[0],
      percent,
      start: Math.min(percent, zero),
      end: Math.max(percent, zero),
    },
  };
}

function scaleLook(rule: ColorScaleRule, limits: number[], number: number): EffectiveCellFormat {
  const side = limits.length === 3 && number > limits[1] ? 1 : 0;
  const low = limits[side];
  const high = limits[side + 1];
  const place = clamp((number - low) / (high - low), 0, 1);
  const fraction = high === low ? (number <= low ? 0 : 1) : place;
  return { fill: blend(rule.colors[side], rule.colors[side + 1], fraction) };
}

const clamp = (value: number, least: number, most: number) =>
  Math.min(most, Math.max(least, value));

/** The colour between two others: 0 gives the first, 1 the second. */
export function blend(low: string, high: string, fraction: number): string {
  const component = (colour: string, at: number) => parseInt(colour.slice(at, at + 2), 16);
  const mixed = [1, 3, 5].map((at) =>
    Math.round(component(low, at) * (1 - fraction) + component(high, at) * fraction),
  );
  return `#${mixed.map((value) => value.toString(16).padStart(2, "0")).join("")}`;
}
