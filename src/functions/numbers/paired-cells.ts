// Functions that go through several areas side by side: CORREL, SLOPE, INTERCEPT and
// SUMPRODUCT. An error anywhere in an area is the result.

import { passSignals } from "../../formula/calculation-signals";
import type { CellRectangle } from "../../formula/cell-address";
import { isSameSize } from "../../formula/cell-area";
import type { Argument, CellList, FunctionEngine, OperandResult } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { Sum } from "../../formula/values/sums";
import { worksheetOperandList } from "../arguments/operands";
import { stepsToAdd } from "./totals";

type PairedArea = CellRectangle & { list: CellList };

/** The sum over all places of the product of the cells there. Cells without a number are 0. */
export function sumOfProducts(engine: FunctionEngine, ...args: Argument[]): number {
  const areas = args.map((argument) => readArea(engine, argument));
  const [first] = areas;
  if (!areas.every((area) => isSameSize(first!, area))) failWith("#VALUE!");
  const lists = areas.map(({ list }) => list);
  return engine.once(lists, "products", () => {
    const sum = new Sum();
    engine.calculationBudget.chargeSteps(first!.list.count * lists.length * stepsToAdd);
    for (let place = 0; place < first!.list.count; place++) {
      let product = 1;
      for (const { items } of lists) product *= numberIn(items[place]!) ?? 0;
      sum.add(product);
    }
    return sum.total;
  });
}

export function correlation(engine: FunctionEngine, y: Argument, x: Argument): number {
  const { squaresX, squaresY, products } = regression(engine, y, x);
  return squaresY === 0 ? failWith("#DIV/0!") : products / Math.sqrt(squaresX * squaresY);
}

export function slope(engine: FunctionEngine, y: Argument, x: Argument): number {
  const { squaresX, products } = regression(engine, y, x);
  return products / squaresX;
}

export function intercept(engine: FunctionEngine, y: Argument, x: Argument): number {
  const { meanX, meanY, squaresX, products } = regression(engine, y, x);
  return meanY - (products / squaresX) * meanX;
}

/** The means of the pairs, and the sums of their deviations' squares and products. */
function regression(engine: FunctionEngine, y: Argument, x: Argument) {
  const ys = readArea(engine, y).list;
  const xs = readArea(engine, x).list;
  if (ys.count !== xs.count) failWith("#N/A");
  return engine.once([ys, xs], "regression", () => regressionOf(engine, ys, xs));
}

function regressionOf({ calculationBudget }: FunctionEngine, ys: CellList, xs: CellList) {
  let pairs = 0;
  calculationBudget.chargeSteps(ys.count * 2 * stepsToAdd);
  const sums = { meanX: 0, meanY: 0, squaresX: 0, squaresY: 0, products: 0 };
  for (let place = 0; place < ys.count; place++) {
    const y = numberIn(ys.items[place]!);
    const x = numberIn(xs.items[place]!);
    if (y === undefined || x === undefined) continue;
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
function readArea(engine: FunctionEngine, argument: Argument): PairedArea {
  const area = referencedArea(engine, argument) ?? column(worksheetOperandList(engine, argument));
  const { list } = area;
  engine.once([list], "errors", () => {
    engine.calculationBudget.chargeSteps(list.count);
    for (let place = 0; place < list.count; place++) {
      const { error } = list.items[place]!;
      if (error) failWith(error);
    }
  });
  if (list.count === 1 && list.items[0]!.blank) failWith("#VALUE!");
  return area;
}

function referencedArea(engine: FunctionEngine, argument: Argument): PairedArea | undefined {
  try {
    return engine.referenceData(argument);
  } catch (failure) {
    passSignals(failure);
    return undefined;
  }
}

function column(list: CellList): PairedArea {
  return { start: { row: 0, col: 0 }, end: { row: list.count - 1, col: 0 }, list };
}
