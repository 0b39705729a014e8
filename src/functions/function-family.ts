// Makes a family of worksheet functions out of a table. The line there is all that a function
// needs to be known: by the calculator, by the gate for formulas and in Insert function.

import type { Argument, FormulaValue, FunctionEngine } from "../formula/types";
import { failWith } from "../formula/values/worksheet-errors";

/** So many arguments, or from so many to so many. */
export type ArgumentCount = number | readonly [fewest: number, most: number];

export type FunctionTraits = {
  takes: ArgumentCount;
  /** Its value changes without any cell having changed. */
  isVolatile?: true;
  /** Formulas of workbooks may not call it. */
  isForMacrosAlone?: true;
};

/**
 * A function evaluates its arguments itself, from left to right, and only those it needs. It
 * fails with `failWith`. Whatever it catches goes through `passSignals` first.
 */
type WorksheetFunction = FunctionTraits & {
  call: (engine: FunctionEngine, args: readonly Argument[]) => FormulaValue;
};

/** Functions by their upper-case names. */
export type FunctionFamily = ReadonlyMap<string, WorksheetFunction>;

/** `call` computes a function. Its arguments are counted before any of them is looked at. */
export function functionFamily<Known extends FunctionTraits>(
  functions: ReadonlyMap<string, Known>,
  call: (known: Known, engine: FunctionEngine, args: readonly Argument[]) => FormulaValue,
): FunctionFamily {
  const family = new Map<string, WorksheetFunction>();
  for (const [name, known] of functions) {
    const { takes } = known;
    const [fewest, most] = typeof takes === "number" ? [takes, takes] : takes;
    family.set(name, {
      ...known,
      call: (engine, args) =>
        args.length < fewest || args.length > most
          ? failWith("#VALUE!")
          : call(known, engine, args),
    });
  }
  return family;
}

/** A function that is a family by itself. */
export function singleFunction(
  name: string,
  takes: ArgumentCount,
  compute: (engine: FunctionEngine, args: readonly Argument[]) => FormulaValue,
): FunctionFamily {
  return functionFamily(new Map([[name, { takes }]]), (_, engine, args) => compute(engine, args));
}
