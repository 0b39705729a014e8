// Finds the cells that meet several conditions. Formulas beside a list ask for them in each row,
// and so as few cells as possible are looked at one by one.

import type { CellList, FunctionEngine } from "../../formula/types";
import { cellsWithin, type FoundPlaces } from "../arguments/sorted-cells";
import type { Criterion } from "./criterion";

/** Cells, and what they must meet. */
export type Condition = Criterion & { list: CellList };

/** Cells that meet some of the conditions, and the others, which are left to be tested there. */
type FoundCells = {
  parts: readonly FoundPlaces[];
  count: number;
  others: readonly Condition[];
};

/** Whichever conditions leave the fewest cells. None where each cell needs a look. */
export function fewestCells(
  engine: FunctionEngine,
  conditions: readonly Condition[],
): FoundCells | undefined {
  const found: FoundCells[] = [];
  const add = (parts: readonly FoundPlaces[], met: readonly Condition[]) => {
    const count = parts.reduce((sum, { first, end }) => sum + end - first, 0);
    found.push({ parts, count, others: conditions.filter((other) => !met.includes(other)) });
  };
  for (const condition of conditions) {
    const { key, places, range, list } = condition;
    if (places) add([allOf(places, key)], [condition]);
    if (!range || list.id === undefined) continue;
    // From one day to another: both limits together leave few.
    const limits = conditions.filter(
      (other) => other.list.id === list.id && other.range?.scale.name === range.scale.name,
    );
    if (limits[0] !== condition) continue;
    const all = limits.map((other) => other.range!.limit);
    add(cellsWithin(engine, list, range.scale, all), limits);
  }
  return found.reduce<FoundCells | undefined>(
    (fewest, other) => (fewest && fewest.count <= other.count ? fewest : other),
    undefined,
  );
}

function allOf(places: ArrayLike<number>, question: string): FoundPlaces {
  return { places, first: 0, end: places.length, question };
}

function firstPlaces(count: number): Int32Array {
  const places = new Int32Array(count);
  for (let place = 0; place < count; place++) places[place] = place;
  return places;
}

const cellsInSearch = 64; // take as long as testing one for a pattern

/** The places whose cells meet all conditions. */
export function matchingPlaces(
  { calculationBudget }: FunctionEngine,
  conditions: readonly Condition[],
  fewest: FoundCells | undefined,
): number[] {
  const { list } = conditions[0]!;
  let { parts, count, others } = fewest ?? { parts: [], count: list.count, others: conditions };
  const pattern = others.find(({ search }) => search);
  if (pattern && count > list.count / cellsInSearch) {
    const places = pattern.search!();
    others = conditions.filter((other) => other !== pattern);
    [parts, count] = [[allOf(places, pattern.key)], places.length];
  } else if (!fewest) parts = [allOf(firstPlaces(count), "")];

  const steps = others.reduce((sum, other) => sum + other.steps, 1);
  calculationBudget.chargeSteps(count * steps);
  const found: number[] = [];
  for (const { places, first, end } of parts)
    for (let at = first; at < end; at++) {
      const place = places[at]!;
      if (others.every(({ matches }) => matches(place))) found.push(place);
    }
  return found;
}
