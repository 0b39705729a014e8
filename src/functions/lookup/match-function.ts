// MATCH, which tells where in a list a value stands, counted from 1.

import type { FormulaValue, FunctionEngine, FunctionFamily } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber } from "../../formula/values/worksheet-values";
import { type LineOrder, lookupPlace } from "./line-lookup";

export const matchFunction: FunctionFamily = (engine, name, args) => {
  if (name !== "MATCH") return { handled: false };
  const values = args.map((text) => singleValue(engine.evalArg(text)));
  if (values.length < 2 || values.length > 3) failWith("#VALUE!");
  return { handled: true, value: match(engine, values[0]!, values[1]!, values[2]) };
};

/** A range of one cell, such as A1:A1, is that cell. */
function singleValue(value: FormulaValue): FormulaValue {
  return typeof value === "object" && value.length === 1 ? value[0]! : value;
}

function match(
  engine: FunctionEngine,
  key: FormulaValue,
  list: FormulaValue,
  type: FormulaValue = 1,
): number {
  if (typeof key === "object" || typeof type === "object") return failWith("#VALUE!");
  // A blank cell reads as the empty text, which therefore is never found.
  const line = [list].flat().map((value) => (value === "" ? undefined : value));
  // Reading the list has paid for searching it, but not for patterns that try each
  // place of every text.
  const isPattern = typeof key === "string" && key.includes("*");
  const budget = isPattern ? engine.calculationBudget : undefined;
  const place = lookupPlace(key, line, lineOrder(plainNumber(type)), budget);
  return place === undefined ? failWith("#N/A") : place + 1;
}

function lineOrder(type: number): LineOrder {
  if (!Number.isFinite(type)) failWith("#VALUE!");
  if (type === 0) return "none";
  return type > 0 ? "ascending" : "descending";
}
