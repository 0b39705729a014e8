// What is worked out of cells one after the other, such as a sum or an index. It is kept with
// the cells: formulas that ask for the same ones share it, and for a longer list it goes on
// where it ended.

import type { CellList, OperandResult } from "../../formula/types";

export function alongCells<State>(
  begin: () => State,
  add: (state: State, item: OperandResult, place: number) => void,
): (list: CellList) => State {
  const known = new WeakMap<readonly OperandResult[], { state: State; count: number }>();
  return ({ items, count }) => {
    let found = known.get(items);
    if (!found) known.set(items, (found = { state: begin(), count: 0 }));
    for (; found.count < count; found.count++) add(found.state, items[found.count]!, found.count);
    return found.state;
  };
}

/** How many of the numbers, which ascend, are below the limit. */
export function countBelow(numbers: ArrayLike<number>, limit: number): number {
  return countOf(numbers, (number) => number < limit);
}

/** The same with those that equal it. */
export function countUpTo(numbers: ArrayLike<number>, limit: number): number {
  return countOf(numbers, (number) => number <= limit);
}

/** How many pass a test that only the first of them pass. */
function countOf(numbers: ArrayLike<number>, passes: (number: number) => boolean): number {
  let [low, high] = [0, numbers.length];
  if (high === 0 || passes(numbers[high - 1]!)) return high; // most often all of them
  while (low < high) {
    const middle = (low + high) >> 1;
    if (passes(numbers[middle]!)) low = middle + 1;
    else high = middle;
  }
  return low;
}
