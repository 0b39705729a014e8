// Makes a family of worksheet functions out of a table. The arguments of a function
// are counted before any of them is looked at.

import type { FormulaValue, FunctionEngine, FunctionFamily } from "../formula/types";
import { failWith } from "./worksheet-errors";

export type WorksheetFunction = {
  takes: number | readonly [fewest: number, most: number]; // arguments
  /** Gets the arguments as texts, and evaluates from left to right those that it needs. */
  compute: (engine: FunctionEngine, ...args: string[]) => FormulaValue;
};

export function functionFamily(functions: ReadonlyMap<string, WorksheetFunction>): FunctionFamily {
  return (engine, name, args) => {
    const known = functions.get(name);
    if (!known) return { handled: false };
    const { takes, compute } = known;
    const [fewest, most] = typeof takes === "number" ? [takes, takes] : takes;
    if (args.length < fewest || args.length > most) failWith("#VALUE!");
    return { handled: true, value: compute(engine, ...args) };
  };
}
