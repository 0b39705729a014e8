// Finds the cells behind a reference: an address, a table reference, a defined name, or an
// expression that leads to cells.

import { passSignals } from "../formula/calculation-signals";
import { dataRange, rectangleBetween } from "../formula/cell-address";
import { formulaExpressionText } from "../formula/formula-text";
import { refuse, tooManyCells } from "../formula/refusal";
import { structuredReference } from "../formula/table-references";
import {
  type FormulaAstNode,
  isPlainReference,
  type PlainReference,
  type ReferenceLocation,
} from "../formula/types";
import { failureText, failWith, worksheetFailure } from "../formula/values/worksheet-errors";
import { rangeSizeLimit } from "../workbook/names/named-range-address";
import { namedReference } from "../workbook/names/named-reference";
import { countVisit, nameUse, withinName } from "./defined-names";
import { mayLeadToCells, resolveReferenceExpression } from "./reference-expressions";
import { SheetArea } from "./sheet-area";
import type { SharedCalculation, SheetEngine } from "./sheet-engine";

/** Relative names are seen from `origin`. */
export function referencedArea(
  engine: SheetEngine,
  reference: FormulaAstNode,
  origin = engine.currentCell ?? "A1",
): SheetArea {
  if (isPlainReference(reference)) return plainArea(engine, reference, origin);
  return locatedArea(engine.calculator, expressionLocation(engine, reference, origin));
}

function expressionLocation(
  engine: SheetEngine,
  reference: FormulaAstNode,
  origin: string,
): ReferenceLocation {
  return resolveReferenceExpression(engine, reference, (plain) => {
    const { engine: owner, start, end } = plainArea(engine, plain, origin);
    return { sheet: owner.sheet.name, start, end };
  });
}

function plainArea(engine: SheetEngine, plain: PlainReference, origin: string): SheetArea {
  if (plain.kind === "cell" || plain.kind === "range") {
    // A name belongs to no worksheet, and neither does a bare "!" outside of one.
    if (plain.sheet === undefined ? engine.isNamedFormula : !plain.sheet) failWith("#REF!");
    const { sheet = engine.sheet.name } = plain;
    const [first, last] =
      plain.kind === "cell" ? [plain.point, plain.point] : [plain.first, plain.last];
    return new SheetArea(engine.calculator.engine(sheet), rectangleBetween(first, last));
  }
  let location: ReferenceLocation;
  try {
    location =
      plain.kind === "name"
        ? namedLocation(engine, plain, origin)
        : engine.calculator.tables(engine.sheet.name, origin, structuredReference(plain.value)!);
  } catch (failure) {
    passSignals(failure);
    if ((failure as { code?: unknown }).code === rangeSizeLimit) return refuse(tooManyCells);
    throw failureText(failure).startsWith("#") ? failure : worksheetFailure("#REF!");
  }
  return locatedArea(engine.calculator, location);
}

type NameNode = Extract<FormulaAstNode, { kind: "name" }>;

/** The formula of a name may also calculate which cells it means, as for a list that grows. */
function namedLocation(engine: SheetEngine, node: NameNode, origin: string): ReferenceLocation {
  try {
    return namedAddress(engine, node, origin);
  } catch (failure) {
    if (failureText(failure) !== "#VALUE!") throw failure;
    const use = nameUse(engine.calculator, engine.sheet.name, node, origin);
    return withinName(engine.calculator, use, (owner, tree) => {
      if (!tree || !mayLeadToCells(tree)) throw failure;
      countVisit(engine.calculator.order.run);
      return expressionLocation(owner, tree, origin);
    });
  }
}

function namedAddress(engine: SheetEngine, node: NameNode, origin: string): ReferenceLocation {
  const { workbook, order } = engine.calculator;
  const { name } = order.run.place;
  const worksheet = engine.sheet.name;
  const use = { caller: name?.caller ?? worksheet, qualified: !!name?.isQualified };
  const scope = name ? "" : worksheet;
  const text = formulaExpressionText(node);
  const { sheet, ref } = namedReference(workbook, scope, text, new Set(), origin, use);
  return { sheet, ...dataRange(ref) };
}

function locatedArea(calculator: SharedCalculation, location: ReferenceLocation): SheetArea {
  return new SheetArea(calculator.engine(location.sheet), location);
}
