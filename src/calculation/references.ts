// Finds the cells behind a reference: an address, a table reference, a defined name, or an
// expression that leads to cells.

import { passSignals } from "../formula/calculation-signals";
import {
  type CellPosition,
  type CellRectangle,
  dataRange,
  isOnGrid,
  rectangleBetween,
} from "../formula/cell-address";
import { rangeCells } from "../formula/cell-area";
import { formulaExpressionText } from "../formula/formula-text";
import { refuse, tooManyCells } from "../formula/refusal";
import { structuredReference } from "../formula/table-references";
import type { FormulaAstNode, ReferenceLocation } from "../formula/types";
import { failureText, failWith, worksheetFailure } from "../formula/values/worksheet-errors";
import { rangeSizeLimit } from "../workbook/names/named-range-address";
import { namedReference } from "../workbook/names/named-reference";
import type { Calculator } from "./calculator";
import { countVisit, nameUse, withinName } from "./defined-names";
import {
  isPlainReference,
  mayLeadToCells,
  type PlainReference,
  resolveReferenceExpression,
} from "./reference-expressions";
import type { ZezavavEngine } from "./zezavav-engine";

export const mostCells = 100_000; // in one area

/** An area inside the grid, from its top-left to its bottom-right cell. */
type Area = { engine: ZezavavEngine; start: CellPosition; end: CellPosition };

/**
 * Relative names are seen from `origin`. Costs as much work as the area has cells, whether or
 * not they are read.
 */
export function referencedArea(
  engine: ZezavavEngine,
  reference: FormulaAstNode,
  origin = engine.currentCell ?? "A1",
): Area {
  if (isPlainReference(reference)) return plainArea(engine, reference, origin);
  return boundedArea(engine.calculator, expressionLocation(engine, reference, origin));
}

function expressionLocation(
  engine: ZezavavEngine,
  reference: FormulaAstNode,
  origin: string,
): ReferenceLocation {
  return resolveReferenceExpression(engine, reference, (plain) => {
    const { engine: owner, start, end } = plainArea(engine, plain, origin);
    return { sheet: owner.sheet.name, start, end };
  });
}

function plainArea(engine: ZezavavEngine, plain: PlainReference, origin: string): Area {
  if (plain.kind === "cell" || plain.kind === "range") {
    // A name belongs to no worksheet, and neither does a bare "!" outside of one.
    if (plain.sheet === undefined ? engine.isNamedFormula : !plain.sheet) failWith("#REF!");
    const owner = plain.sheet === undefined ? engine : engine.forSheet(plain.sheet);
    const [first, last] =
      plain.kind === "cell" ? [plain.point, plain.point] : [plain.first, plain.last];
    return bounded(owner, rectangleBetween(first, last));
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
  return boundedArea(engine.calculator, location);
}

type NameNode = Extract<FormulaAstNode, { kind: "name" }>;

/** The formula of a name may also calculate which cells it means, as for a list that grows. */
function namedLocation(engine: ZezavavEngine, node: NameNode, origin: string): ReferenceLocation {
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

function namedAddress(engine: ZezavavEngine, node: NameNode, origin: string): ReferenceLocation {
  const { workbook, order } = engine.calculator;
  const { name } = order.run.place;
  const worksheet = engine.sheet.name;
  const use = { caller: name?.caller ?? worksheet, qualified: !!name?.isQualified };
  const scope = name ? "" : worksheet;
  const text = formulaExpressionText(node);
  const { sheet, ref } = namedReference(workbook, scope, text, new Set(), origin, use);
  return { sheet, ...dataRange(ref) };
}

function boundedArea(calculator: Calculator, { sheet, start, end }: ReferenceLocation): Area {
  return bounded(calculator.engine(sheet), rectangleBetween(start, end));
}

function bounded(engine: ZezavavEngine, area: CellRectangle): Area {
  if (!isOnGrid(area.start) || !isOnGrid(area.end)) failWith("#REF!");
  engine.calculationBudget.charge(cellCount(area));
  return { engine, ...area };
}

/** Refuses more cells than an area may have. */
export function cellCount(area: CellRectangle): number {
  const cells = rangeCells(area);
  return cells > mostCells ? refuse(tooManyCells) : cells;
}

/** The area with the same top-left corner and another size. */
export function resizedArea(area: Area, size: { height: number; width: number }): Area {
  const { height, width } = size;
  if (!Number.isSafeInteger(height) || !Number.isSafeInteger(width) || height < 1 || width < 1)
    failWith("#NUM!");
  if (height * width > mostCells) refuse(tooManyCells);
  const { row, col } = area.start;
  const end = { row: row + height - 1, col: col + width - 1 };
  if (!isOnGrid(end)) failWith("#REF!");
  area.engine.calculationBudget.charge(height * width);
  return { ...area, end };
}
