// The cells whose numbers the functions of a formula add up or compare. They pass over texts.

import { nodesOf } from "../../formula/tree-nodes";
import { type Argument, isPlainReference } from "../../formula/types";
import { worksheetFunctions } from "../families";

export function numberReferences(root: Argument): Argument[] {
  return [...nodesOf(root)]
    .flatMap((node) =>
      node.kind === "call" ? (worksheetFunctions.get(node.name)?.numbersIn?.(node.args) ?? []) : [],
    )
    .filter(namesCells);
}

/** The ends of a range may be calculated. */
export function namesCells(node: Argument): boolean {
  return isPlainReference(node) || (node.kind === "binary" && node.operator === ":");
}
