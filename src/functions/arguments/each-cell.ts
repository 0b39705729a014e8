// Functions such as ROW and ISERROR give one answer for a whole range. Other programs give
// one for each cell where several values are asked for, as in MAX(ROW(A2:A9)), and the result
// of our one answer would be wrong without anybody noticing.

import { passSignals } from "../../formula/calculation-signals";
import { refuse, severalValues } from "../../formula/refusal";
import type { Argument, FunctionEngine, ReferenceLocation } from "../../formula/types";

/** Refuses a reference to several cells within an argument that takes several values. */
export function refuseEachCell(engine: FunctionEngine, argument: Argument): void {
  if (!engine.isWithinList) return;
  const location = locationOf(engine, argument);
  if (location && isSeveralCells(location)) refuse(severalValues);
}

/** None for a value, and for a reference that fails by itself. */
function locationOf(engine: FunctionEngine, argument: Argument): ReferenceLocation | undefined {
  try {
    return engine.referenceLocation(argument);
  } catch (failure) {
    passSignals(failure);
    return undefined;
  }
}

function isSeveralCells({ start, end }: ReferenceLocation): boolean {
  return end.row > start.row || end.col > start.col;
}
