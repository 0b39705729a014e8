// Functions that go through several areas side by side: CORREL, SLOPE, INTERCEPT and
// SUMPRODUCT. An error anywhere in an area is the result.

import { passSignals } from "../../formula/calculation-signals";
import { isSameSize } from "../../formula/cell-area";
import type { Argument, FunctionEngine, OperandResult, ReferenceData } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { Sum } from "../../formula/values/sums";
import { worksheetOperandRows } from "../arguments/operands";

/** The sum over all places of the product of the cells there. Cells without a number are 0. */
export function sumOfProducts(engine: FunctionEngine, ...args: Argument[]): number {
  const areas = args.map((argument) => readArea(engine, argument));
  const [first] = areas;
  if (!areas.every((area) => isSameSize(first!, area))) failWith("#VALUE!");
  const sum = new Sum();
  for (let place = 0; place < first!.results.length; place++) {
    engine.calculationBudget.charge(areas.length);
    let product = 1;
    for (const { results } of areas) product *= numberIn(results[place]!) ?? 0;
    sum.add(product);
  }
  return sum.total;
}

export function correlation(
  engine: FunctionEngine,
  yArgument: Argument,
  xArgument: Argument,
): number {
  const { squaresX, squaresY, products } = regression(engine, yArgument, xArgument);
  return squaresY === 0 ? failWith("#DIV/0!") : products / Math.sqrt(squaresX * squaresY);
}

export function slope(engine: FunctionEngine, yArgument: Argument, xArgument: Argument): number {
  const { squaresX, products } = regression(engine, yArgument, xArgument);
  return products / squaresX;
}

export function intercept(
  engine: FunctionEngine,
  yArgument: Argument,
  xArgument: Argument,
): number {
  const { meanX, meanY, squaresX, products } = regression(engine, yArgument, xArgument);
  return meanY - (products / squaresX) * meanX;
}

/** The means of the pairs, and the sums of their deviations' squares and products. */
function regression(engine: FunctionEngine, yArgument: Argument, xArgument: Argument) {
  const [ys, xs] = [readArea(engine, yArgument), readArea(engine, xArgument)];
  if (ys.results.length !== xs.results.length) failWith("#N/A");
  let pairs = 0;
  const sums = { meanX: 0, meanY: 0, squaresX: 0, squaresY: 0, products: 0 };
  for (const [place, item] of ys.results.entries()) {
    const y = numberIn(item);
    const x = numberIn(xs.results[place]!);
    if (y === undefined || x === undefined) continue;
    engine.calculationBudget.charge();
    pairs++;
    const deviationY = y - sums.meanY;
    const deviationX = x - sums.meanX;
    sums.meanY += deviationY / pairs;
    sums.meanX += deviationX / pairs;
    sums.squaresY += deviationY * (y - sums.meanY);
    sums.squaresX += deviationX * (x - sums.meanX);
    sums.products += deviationY * (x - sums.meanX);
  }
  return sums.squaresX === 0 ? failWith("#DIV/0!") : sums; // also without any pair
}

function numberIn({ value, blank }: OperandResult): number | undefined {
  return typeof value === "number" && !blank ? value : undefined;
}

/** The cells of a reference; the values of anything else stand in a column. */
function readArea(engine: FunctionEngine, argument: Argument): ReferenceData {
  const area = referencedArea(engine, argument) ?? column(worksheetOperandRows(engine, argument));
  for (const { error } of area.results) if (error) failWith(error);
  if (area.results.length === 1 && area.results[0]!.blank) failWith("#VALUE!");
  return area;
}

function referencedArea(engine: FunctionEngine, argument: Argument): ReferenceData | undefined {
  try {
    return engine.referenceData(argument);
  } catch (failure) {
    passSignals(failure);
    return undefined;
  }
}

function column(results: OperandResult[]): ReferenceData {
  return { start: { row: 0, col: 0 }, end: { row: results.length - 1, col: 0 }, results };
}
