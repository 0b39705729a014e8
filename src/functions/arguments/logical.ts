// Reads an argument as true or false.

import type { OperandResult } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";

/** Fails with an item's own error, and with "#VALUE!" for what is neither. */
export function logical({ value, error, blank }: OperandResult): boolean {
  if (error) failWith(error);
  if (blank) return false;
  if (typeof value === "boolean") return value;
  if (typeof value === "number" && Number.isFinite(value)) return value !== 0;
  return isLogicalText(value) ? value.toUpperCase() === "TRUE" : failWith("#VALUE!");
}

export function isLogicalText(value: unknown): value is string {
  return typeof value === "string" && /^(?:true|false)$/i.test(value);
}
