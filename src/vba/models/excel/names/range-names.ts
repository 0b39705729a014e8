// The name of a range.

import type { WorkbookName } from "../../../../workbook/model/workbook-name";
import { VbaError } from "../../../runtime/values/failures";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { isSameRange } from "../cells";
import type { RangeObject } from "../excel-object";
import type { WorkbookRun } from "../workbook-run";
import { referredCells } from "./name";
import { allNames } from "./name-list";
import { addName } from "./names";

/** The first name that stands for just these cells. */
export function rangeName(run: WorkbookRun, range: RangeObject): VbaValue {
  for (const entry of allNames(run)) {
    run.tick();
    const named = cellsOrNothing(run, entry);
    if (named && isSameRange(named, range)) return run.nameObject(entry);
  }
  throw new VbaError(1004);
}

/** A name may stand for no range at all, or for more cells than a macro may have. */
function cellsOrNothing(run: WorkbookRun, entry: WorkbookName): RangeObject | undefined {
  try {
    return referredCells(run, entry);
  } catch (error) {
    if (error instanceof VbaError || "code" in (error as object)) return undefined;
    throw error;
  }
}

export function setRangeName(run: WorkbookRun, range: RangeObject, name: VbaValue): void {
  addName(run, undefined, [name, range]);
}
