// The numbers of series: read from cells, fitted to a line or a curve, and rounded to
// the 15 digits that worksheets keep.

import { isBlankCell } from "../../calculation/cell-content";
import type { WorksheetEngine } from "../../formula/types";
import type { WorksheetCell } from "../model/workbook-model";

/** A number at its place in a row or column. */
export type SeriesPoint = { x: number; y: number };

const largest = 1e308;

/**
 * The number in a cell without a formula. A text is one only where the cell says so,
 * and then " 12 " and "0x10" count too.
 */
export function seedNumber(cell: WorksheetCell | undefined): number | undefined {
  if (!cell || cell.formula || isBlankCell(cell)) return undefined;
  const { value, type } = cell;
  const number = type === "number" && typeof value === "string" ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : undefined;
}

/** The number in any cell, its formula calculated. An error there is refused with this sentence. */
export function calculatedSeed(
  cell: WorksheetCell | undefined,
  address: string,
  engine: WorksheetEngine,
  refusal: string,
): number | undefined {
  const result = cell?.formula ? engine.evaluateResult(cell.formula, address) : undefined;
  if (result ? result.error : cell?.type === "error") throw new Error(refusal);
  if (!result) return seedNumber(cell);
  return Number.isFinite(result.value) ? (result.value as number) : undefined;
}

/** Infinite when rounding passes the largest number. There is no negative zero. */
export function fifteenDigits(value: number): number {
  return Number(value.toPrecision(15)) + 0;
}

export function checkedSeriesNumber(value: number): number {
  if (!(Math.abs(value) <= largest))
    throw new Error("AutoFill exceeds the supported numeric range.");
  return fifteenDigits(value);
}

/**
 * The line, or for growth the exponential curve, that lies closest to the points by
 * least squares. It gives the number at any place. One point alone counts on by one,
 * and for growth stays as it is.
 */
export function fitSeries(points: readonly SeriesPoint[], growth = false): (x: number) => number {
  const [first] = points;
  if (points.length === 1)
    return growth ? () => first.y : (x) => checkedSeriesNumber(first.y + x - first.x);
  if (growth && points.some(({ y }) => y <= 0)) return () => 0;

  const heights = points.map(({ y }) => (growth ? Math.log(y) : y));
  const middle = mean(points.map(({ x }) => x));
  const height = mean(heights);
  let covariance = 0;
  let variance = 0;
  points.forEach(({ x }, at) => {
    covariance += (x - middle) * (heights[at] - height);
    variance += (x - middle) ** 2;
  });
  const slope = covariance / variance;
  const intercept = height - slope * middle;
  return (x) => {
    const fitted = intercept + slope * x;
    return checkedSeriesNumber(growth ? Math.exp(fitted) : fitted);
  };
}

function mean(numbers: readonly number[]): number {
  return numbers.reduce((sum, number) => sum + number, 0) / numbers.length;
}
