// Numbers, error values and operators as formulas write them, for everything that reads
// expressions: the parser, the calculation and the gate of defined names.

import type { BinaryOperator } from "./types";

// Both match where their `lastIndex` stands. A sign is no part of a number.
export const numberLiteral = /(?:[0-9]+(?:\.[0-9]*)?|\.[0-9]+)(?:[eE][+-]?[0-9]+)?/y;
export const errorLiteral = /#(?:REF!|DIV\/0!|VALUE!|NAME\?|N\/A|NUM!|NULL!)/y;

// From the loosest to the tightest. Signs, "%" and ":" bind tighter than all of these.
export const operatorBindings: ReadonlyMap<BinaryOperator, number> = new Map<
  BinaryOperator,
  number
>([
  ["<=", 1],
  [">=", 1],
  ["<>", 1],
  ["=", 1],
  ["<", 1],
  [">", 1],
  ["&", 2],
  ["+", 3],
  ["-", 3],
  ["*", 4],
  ["/", 4],
  ["^", 5],
]);

/** The infix operator that starts here, other than ":". */
export function operatorAt(text: string, at: number): BinaryOperator | undefined {
  const character = text[at];
  if (character === undefined) return undefined;
  if (character === "<" || character === ">") {
    const two = character + text[at + 1];
    if (two === "<=" || two === ">=" || two === "<>") return two;
  }
  return operatorBindings.has(character as BinaryOperator)
    ? (character as BinaryOperator)
    : undefined;
}
