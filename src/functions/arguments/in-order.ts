// Numbers from the smallest to the largest.

import type { FunctionEngine } from "../../formula/types";

export function ascending(numbers: readonly number[], engine: FunctionEngine): Float64Array {
  chargeSorting(numbers.length, engine);
  return Float64Array.from(numbers).sort();
}

/** Each costs more for every binary digit of their count. */
export function chargeSorting(count: number, { calculationBudget }: FunctionEngine): void {
  calculationBudget.charge(count * (32 - Math.clz32(count)));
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
export function countFirst(
  numbers: ArrayLike<number>,
  passes: (number: number) => boolean,
): number {
  let [low, high] = [0, numbers.length];
  if (high === 0 || passes(numbers[high - 1]!)) return high; // most often all of them
  while (low < high) {
    const middle = (low + high) >> 1;
    if (passes(numbers[middle]!)) low = middle + 1;
    else high = middle;
  }
  return low;
}
