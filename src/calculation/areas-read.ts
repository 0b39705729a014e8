// Which cells a formula names.

import { calculatedTree } from "../formula/formula-tree";
import { Refusal } from "../formula/refusal";
import { nodesOf } from "../formula/tree-nodes";
import {
  type Argument,
  isPlainReference,
  type ReferenceLocation,
  type WorksheetEngine,
} from "../formula/types";

/** By the formula in this cell, or by a part of it. The ends of a range may be calculated. */
export function areasRead(
  engine: WorksheetEngine,
  address: string,
  formula: string | Argument = "",
): ReferenceLocation[] {
  const tree = typeof formula === "string" ? readableTree(formula) : formula;
  return [...(tree ? nodesOf(tree) : [])]
    .filter((node) => isPlainReference(node) || (node.kind === "binary" && node.operator === ":"))
    .flatMap((reference) => locationOf(engine, address, reference) ?? []);
}

/** None for a formula that can't be read, of which its own error tells. */
export function readableTree(formula: string): Argument | undefined {
  try {
    return formula ? calculatedTree(formula) : undefined;
  } catch (failure) {
    if (failure instanceof Refusal) return undefined;
    throw failure;
  }
}

/** None for a reference that leads nowhere, of which the formula's own error tells. */
function locationOf(engine: WorksheetEngine, address: string, reference: Argument) {
  try {
    return engine.referenceLocation(reference, address);
  } catch {
    return undefined;
  }
}
