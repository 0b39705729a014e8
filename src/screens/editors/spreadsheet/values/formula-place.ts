// Where a formula stands, and what it reads there.

import { formulaExpressionText } from "../../../../formula/formula-text";
import { calculatedTree } from "../../../../formula/formula-tree";
import { Refusal } from "../../../../formula/refusal";
import { nodesOf } from "../../../../formula/tree-nodes";
import {
  type Argument,
  isPlainReference,
  type ReferenceLocation,
  type ScalarValue,
  type WorksheetEngine,
} from "../../../../formula/types";
import type { WorkbookModel, WorksheetModel } from "../../../../workbook/model/workbook-model";

/** The cell of a formula, and a calculator for it. */
export type FormulaPlace = {
  model: WorkbookModel;
  sheet: WorksheetModel;
  address: string;
  engine: WorksheetEngine;
};

/** None for a formula that can't be read, of which its own error tells. */
export function readableTree(formula: string): Argument | undefined {
  try {
    return calculatedTree(formula);
  } catch (failure) {
    if (failure instanceof Refusal) return undefined;
    throw failure;
  }
}

/** What a part of the formula gives by itself. */
export function valueOf({ engine, address }: FormulaPlace, part: Argument): ScalarValue {
  return engine.evaluateForDisplay(`=${formulaExpressionText(part)}`, address);
}

/** All cells that a part of the formula names. The ends of a range may be calculated. */
export function areasRead(place: FormulaPlace, part: Argument): ReferenceLocation[] {
  return [...nodesOf(part)]
    .filter((node) => isPlainReference(node) || (node.kind === "binary" && node.operator === ":"))
    .flatMap((reference) => locationOf(place, reference) ?? []);
}

/** None for a reference that leads nowhere, of which the formula's own error tells. */
function locationOf({ engine, address }: FormulaPlace, reference: Argument) {
  try {
    return engine.referenceLocation(reference, address);
  } catch {
    return undefined;
  }
}
