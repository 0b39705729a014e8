// Finds the cells that a text refers to: an address, a table reference, a defined
// name, or an expression that leads to cells.

import { passSignals } from "../formula/calculation-signals";
import {
  type CellPosition,
  type CellRectangle,
  isOnGrid,
  parseCellRef,
  rectangleBetween,
} from "../formula/cell-address";
import { rangeCells } from "../formula/cell-area";
import { sheetQualifier } from "../formula/formula-scanner";
import { argumentText } from "../formula/formula-text";
import { argumentTree } from "../formula/formula-tree";
import { gridCellPoint } from "../formula/identifiers";
import { refuse, tooManyCells } from "../formula/refusal";
import { structuredReference } from "../formula/table-references";
import type { FormulaAstNode, ReferenceLocation } from "../formula/types";
import { failureText, failWith, worksheetFailure } from "../formula/values/worksheet-errors";
import { rangeSizeLimit } from "../workbook/names/named-range-address";
import { namedReference } from "../workbook/names/named-reference";
import type { Calculator } from "./calculator";
import { countVisit, nameUse, withinName } from "./defined-names";
import { mayLeadToCells, resolveReferenceExpression } from "./reference-expressions";
import type { ZezavavEngine } from "./zezavav-engine";

export const mostCells = 100_000; // in one area

/** An area inside the grid, from its top-left to its bottom-right cell. */
type Area = { engine: ZezavavEngine; start: CellPosition; end: CellPosition };

/** Costs as much work as the area has cells, whether or not they are read. */
export function referencedArea(engine: ZezavavEngine, text: string, origin?: string): Area {
  const from = origin ?? engine.currentCell ?? "A1";
  // Only expressions end with a parenthesis, and most of them lead to no cells.
  const expression = text.endsWith(")") ? referenceTree(text) : undefined;
  if (expression) return expressionArea(engine, expression, from);
  try {
    return plainArea(engine, text, from);
  } catch (failure) {
    passSignals(failure);
    const tree = referenceTree(text);
    if (!tree) throw failure;
    return expressionArea(engine, tree, from);
  }
}

function expressionArea(engine: ZezavavEngine, tree: FormulaAstNode, origin: string): Area {
  if (tree.kind === "range") return plainArea(engine, argumentText(tree), origin);
  return boundedArea(engine.calculator, expressionLocation(engine, tree, origin));
}

function expressionLocation(
  engine: ZezavavEngine,
  tree: FormulaAstNode,
  origin: string,
): ReferenceLocation {
  return resolveReferenceExpression(engine, tree, (text) => {
    const { engine: found, start, end } = plainArea(engine, text, origin);
    return { sheet: found.sheet.name, start, end };
  });
}

/** The tree of an expression that may lead to cells. */
function referenceTree(text: string): FormulaAstNode | undefined {
  const tree = parsed(text);
  if (!tree) return undefined;
  const { kind } = tree;
  const isRange = kind === "range" || (kind === "binary" && tree.operator === ":");
  return isRange || kind === "group" || kind === "call" ? tree : undefined;
}

function parsed(text: string): FormulaAstNode | undefined {
  try {
    return argumentTree(text);
  } catch {
    return undefined;
  }
}

function plainArea(engine: ZezavavEngine, text: string, origin: string): Area {
  const { calculator } = engine;
  const address = addressArea(engine, text);
  if (address) return bounded(calculator, address);

  const table = structuredReference(text);
  let location: ReferenceLocation;
  try {
    location =
      table?.length === text.length
        ? calculator.tables(engine.sheet.name, origin, table)
        : namedLocation(engine, text, origin);
  } catch (failure) {
    passSignals(failure);
    if ((failure as { code?: unknown }).code === rangeSizeLimit) return refuse(tooManyCells);
    const error = failureText(failure);
    throw error.startsWith("#") ? failure : worksheetFailure("#REF!");
  }
  return boundedArea(calculator, location);
}

/** Most references are plain addresses, which need no look at the names. */
function addressArea(engine: ZezavavEngine, text: string): Area | undefined {
  const qualifier = text.includes("!") ? sheetQualifier(text, 0) : undefined;
  if (!qualifier?.sheet && (qualifier || engine.isNamedFormula)) return undefined;
  const from = qualifier?.end ?? 0;
  const colon = text.indexOf(":", from);
  const start = gridCellPoint(text.slice(from, colon < 0 ? undefined : colon));
  const end = colon < 0 ? start : gridCellPoint(text.slice(colon + 1));
  if (!start || !end) return undefined;
  return { engine: qualifier ? engine.forSheet(qualifier.sheet) : engine, start, end };
}

/** The formula of a name may also calculate which cells it means, as for a list that grows. */
function namedLocation(engine: ZezavavEngine, text: string, origin: string): ReferenceLocation {
  try {
    return namedAddress(engine, text, origin);
  } catch (failure) {
    const node = failureText(failure) === "#VALUE!" ? parsed(text) : undefined;
    if (node?.kind !== "name") throw failure;
    const use = nameUse(engine.calculator, engine.sheet.name, node, origin);
    return withinName(engine.calculator, use, (owner, formula = "") => {
      const tree = parsed(formula);
      if (!tree || !mayLeadToCells(tree)) throw failure;
      countVisit(engine.calculator.order.run);
      return expressionLocation(owner, tree, origin);
    });
  }
}

function namedAddress(engine: ZezavavEngine, text: string, origin: string): ReferenceLocation {
  const { workbook, order } = engine.calculator;
  const { name } = order.run.place;
  const worksheet = engine.sheet.name;
  const use = { caller: name?.caller ?? worksheet, qualified: !!name?.isQualified };
  const scope = name ? "" : worksheet;
  const { sheet, ref } = namedReference(workbook, scope, text, new Set(), origin, use);
  const [first, last] = ref.replaceAll("$", "").split(":");
  const start = parseCellRef(first!) ?? failWith("#REF!");
  const end = last === undefined ? start : (parseCellRef(last) ?? failWith("#REF!"));
  return { sheet, start, end };
}

function boundedArea(calculator: Calculator, { sheet, start, end }: ReferenceLocation): Area {
  return bounded(calculator, { engine: calculator.engine(sheet), start, end });
}

/** Whichever corners were written, the area begins at the top left. */
function bounded(calculator: Calculator, { engine, ...written }: Area): Area {
  const area = rectangleBetween(written.start, written.end);
  if (!isOnGrid(area.start) || !isOnGrid(area.end)) failWith("#REF!");
  calculator.budget.charge(cellCount(area));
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
