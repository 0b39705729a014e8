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

/** By the formula in this cell. The ends of a range may be calculated. */
export function areasRead(
  engine: WorksheetEngine,
  address: string,
  formula = "",
): ReferenceLocation[] {
  const tree = readableTree(formula);
  return [...(tree ? nodesOf(tree) : [])]
    .filter(isReference)
    .flatMap((reference) => areaOf(engine, address, reference) ?? []);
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

export function isReference(node: Argument): boolean {
  return isPlainReference(node) || (node.kind === "binary" && node.operator === ":");
}

/** None for a reference that leads nowhere, of which the formula's own error tells. */
export function areaOf(
  engine: WorksheetEngine,
  address: string,
  reference: Argument,
): ReferenceLocation | undefined {
  try {
    return engine.referenceLocation(reference, address);
  } catch {
    return undefined;
  }
}
