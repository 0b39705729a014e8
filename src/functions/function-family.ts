// Makes a family of worksheet functions out of a table. The arguments of a function
// are counted before any of them is looked at.

import type { Argument, FormulaValue, FunctionEngine, FunctionFamily } from "../formula/types";
import { failWith } from "../formula/values/worksheet-errors";

/** So many arguments, or from so many to so many. */
export type ArgumentCount = number | readonly [fewest: number, most: number];

/** `call` reads the arguments of a function and computes it. */
export function functionFamily<Known extends { takes: ArgumentCount }>(
  functions: ReadonlyMap<string, Known>,
  call: (known: Known, engine: FunctionEngine, args: readonly Argument[]) => FormulaValue,
): FunctionFamily {
  return (engine, name, args) => {
    const known = functions.get(name);
    if (!known) return { handled: false };
    const { takes } = known;
    const [fewest, most] = typeof takes === "number" ? [takes, takes] : takes;
    if (args.length < fewest || args.length > most) failWith("#VALUE!");
    return { handled: true, value: call(known, engine, args) };
  };
}

/** A function that is a family by itself. */
export function singleFunction(
  name: string,
  takes: ArgumentCount,
  compute: (engine: FunctionEngine, args: readonly Argument[]) => FormulaValue,
): FunctionFamily {
  return functionFamily(new Map([[name, { takes }]]), (_, engine, args) => compute(engine, args));
}
