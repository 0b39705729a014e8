// Which cells of a list stand below or above a limit, found without a look at each. A column of
// ranks or of balances asks for them in each row.

import type { CellList, ComparisonSign, FunctionEngine, OperandResult } from "../../formula/types";
import { holdsFor, orderOfKind, textKey, textOrder } from "../../formula/values/value-order";
import { alongCells } from "./along-cells";
import { binaryDigits, countFirst } from "./in-order";
import { ofStretches } from "./stretches";

type Key = number | string;

/** Something by which cells are compared. */
export type Scale = {
  readonly name: string;
  /** What each cell has on this scale, if anything. */
  readonly keysOf: (list: CellList) => readonly (Key | undefined)[];
};

function scale(name: string, read: (item: OperandResult) => Key | undefined): Scale {
  const keysOf = alongCells<(Key | undefined)[]>(
    () => [],
    (keys, item) => keys.push(read(item)),
  );
  return { name, keysOf };
}

export const numbers = scale("numbers", ({ value }) =>
  typeof value === "number" ? value : undefined,
);

export const texts = scale("texts", ({ value, blank }) =>
  typeof value === "string" && !blank ? textKey(value) : undefined,
);

export type Limit = { readonly sign: ComparisonSign; readonly limit: Key };

/** Places of cells in the order of their values, from `first` up to `end`, which is none of them. */
export type FoundPlaces = {
  readonly places: ArrayLike<number>;
  readonly first: number;
  readonly end: number;
  readonly question: string; // the same for those that are parts of the same places
};

type SortedCells = { places: Int32Array; keys: Key[]; question: string };

/** Texts are compared without their letter case. */
export function stepsToCompare(key: Key): number {
  return typeof key === "number" ? 2 : 8;
}

function chargeLooks({ calculationBudget }: FunctionEngine, looks: number, key: Key): void {
  calculationBudget.chargeSteps(looks * stepsToCompare(key));
}

/** The cells of each stretch, from the smallest to the largest. */
function sortedCells(engine: FunctionEngine, list: CellList, scale: Scale): SortedCells[] {
  return ofStretches(engine, list, `sorted ${scale.name}`, (from, end) => {
    const cells: { place: number; key: Key }[] = [];
    const all = scale.keysOf({ ...list, count: end });
    for (let place = from; place < end; place++) {
      const key = all[place];
      if (key !== undefined) cells.push({ place, key });
    }
    if (cells.length > 0)
      chargeLooks(engine, cells.length * binaryDigits(cells.length), cells[0]!.key);
    cells.sort((one, other) =>
      typeof one.key === "number"
        ? one.key - (other.key as number)
        : textOrder(one.key, other.key as string),
    );
    return {
      places: Int32Array.from(cells, ({ place }) => place),
      keys: cells.map(({ key }) => key),
      question: `${scale.name} from ${from} to ${end}`,
    };
  });
}

/** The cells that keep all of the limits. */
export function cellsWithin(
  engine: FunctionEngine,
  list: CellList,
  scale: Scale,
  limits: readonly Limit[],
): FoundPlaces[] {
  return sortedCells(engine, list, scale).map(({ places, keys, question }) => {
    let [first, end] = [0, keys.length];
    for (const { sign, limit } of limits) {
      chargeLooks(engine, binaryDigits(keys.length), limit);
      const isBelow = holdsFor[sign](-1);
      const isBefore = (key: Key) => holdsFor[sign](orderOfKind(key, limit)) === isBelow;
      const before = countFirst(keys, isBefore);
      if (isBelow) end = Math.min(end, before);
      else first = Math.max(first, before);
    }
    return { places, first: Math.min(first, end), end, question };
  });
}

/** The largest value below another one, or the smallest above it. */
export function nearestValue(
  engine: FunctionEngine,
  list: CellList,
  scale: Scale,
  value: Key,
  side: "below" | "above",
): Key | undefined {
  let nearest: Key | undefined;
  const sign = side === "below" ? 1 : -1;
  for (const { keys } of sortedCells(engine, list, scale)) {
    chargeLooks(engine, binaryDigits(keys.length), value);
    const key =
      side === "below"
        ? keys[countFirst(keys, (key) => orderOfKind(key, value) < 0) - 1]
        : keys[countFirst(keys, (key) => orderOfKind(key, value) <= 0)];
    if (key === undefined) continue;
    if (nearest === undefined || orderOfKind(key, nearest) * sign > 0) nearest = key;
  }
  return nearest;
}
