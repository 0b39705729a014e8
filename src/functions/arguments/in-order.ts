// Numbers from the smallest to the largest.

import type { FunctionEngine } from "../../formula/types";

export function ascending(numbers: readonly number[], engine: FunctionEngine): Float64Array {
  engine.calculationBudget.chargeSteps(numbers.length * binaryDigits(numbers.length));
  return Float64Array.from(numbers).sort();
}

/** Sorting looks at each as often as their count has binary digits, and a search does so once. */
export function binaryDigits(count: number): number {
  return 32 - Math.clz32(count);
}

/** How many of the numbers, which ascend, are below the limit. */
export function countBelow(numbers: ArrayLike<number>, limit: number): number {
  return countFirst(numbers, (number) => number < limit);
}

/** The same with those that equal it. */
export function countUpTo(numbers: ArrayLike<number>, limit: number): number {
  return countFirst(numbers, (number) => number <= limit);
}

/** How many pass a test that only the first of them pass. */
export function countFirst<Item>(items: ArrayLike<Item>, passes: (item: Item) => boolean): number {
  let [low, high] = [0, items.length];
  if (high === 0 || passes(items[high - 1]!)) return high; // most often all of them
  while (low < high) {
    const middle = (low + high) >> 1;
    if (passes(items[middle]!)) low = middle + 1;
    else high = middle;
  }
  return low;
}
