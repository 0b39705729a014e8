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
