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
export function readableTree(formula: string) {
  try {
    return calculatedTree(formula);
  } catch (failure) {
    if (failure instanceof Refusal) return undefined;
    throw failure;
  }
}

/** None for a reference that leads nowhere, of which the formula's own error tells. */
export function locationOf({ engine, address }: FormulaPlace, reference: Argument) {
  try {
    return engine.referenceLocation(reference, address);
  } catch {
    return undefined;
  }
}

/** What a part of the formula gives by itself. */
export function valueOf({ engine, address }: FormulaPlace, part: Argument): ScalarValue {
  return engine.evaluateForDisplay(`=${formulaExpressionText(part)}`, address);
}

/** All that the formula in a cell names. */
export function areasRead(place: FormulaPlace, formula: string): ReferenceLocation[] {
  const tree = readableTree(formula);
  if (!tree) return [];
  return [...nodesOf(tree)]
    .filter(isPlainReference)
    .flatMap((reference) => locationOf(place, reference) ?? []);
}
