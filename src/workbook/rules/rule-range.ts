// The cells of a rule.

import { isWithin } from "../../formula/cell-area";
import { type CellRectangle, dataRange, parseCellRef } from "../../formula/cell-address";
import { isRecord } from "../model/checks";

/** The range of a rule that nobody has checked yet. */
export function ruleRange(rule: unknown): CellRectangle {
  const ref = isRecord(rule) ? rule.ref : undefined;
  return dataRange(typeof ref === "string" ? ref : "");
}

/** An address that does not parse lies in no range. */
export function inDataRange(ref: string, address: string): boolean {
  const area = dataRange(ref);
  const cell = parseCellRef(address);
  return !!cell && isWithin(area, cell);
}
