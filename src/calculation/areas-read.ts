// Which cells a formula names.

import {
  type Argument,
  isPlainReference,
  type ReferenceLocation,
  type WorksheetEngine,
} from "../formula/types";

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
