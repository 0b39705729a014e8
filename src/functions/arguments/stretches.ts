// Sorted cells can't go on for a longer list, as an index or a sum does. So a list is worked on
// in stretches, each half as long as the one before it or less. Longer lists begin with the same
// stretches, and a rank beside each row of a growing list sorts no cell more than a few times.

import type { CellList, FunctionEngine } from "../../formula/types";

const shortest = 64; // cells, but for what is left at the end

/** What comes of the cells of each stretch, done once for all formulas. */
export function ofStretches<Result>(
  engine: FunctionEngine,
  list: CellList,
  name: string,
  work: (from: number, end: number) => Result,
): Result[] {
  const results: Result[] = [];
  for (let from = 0; from < list.count;) {
    const left = list.count - from;
    const end = left < shortest ? list.count : from + 2 ** (31 - Math.clz32(left));
    const stretch = { ...list, count: end };
    const first = from;
    results.push(engine.once([stretch], `${name} from ${first}`, () => work(first, end)));
    from = end;
  }
  return results;
}
