// Tells numbers that differ from numbers that were rounded otherwise. Programs store about 15
// digits, and each adds in its own order: where large numbers cancel each other out, one has
// 0 left and the other 0.00000000003.

import { checkedTree } from "../../functions/formula-policy";
import { type CellRectangle, dataRange, rectangleBetween } from "../../formula/cell-address";
import { addresses } from "../../formula/cell-area";
import type { FormulaAstNode } from "../../formula/types";
import { isLeftOf, isRoundedAlike } from "../../formula/values/same-number";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";
import { findNamedRange, findWorksheet } from "../names/find-name";

const mostCells = 1_000; // to look for large numbers in

type Workbook = Pick<WorkbookModel, "namedRanges"> & { sheets: readonly WorksheetModel[] };
type Place = { model: Workbook; sheet: WorksheetModel; address: string };

/** Whether two results of the formula at a place differ by no more than that. */
export function isRoundingAlone(place: Place, one: number, other: number): boolean {
  return isRoundedAlike(one, other) || isLeftOver(place, one - other);
}

/**
 * Whether a number is what the last digits leave of a sum that cancels out, and stands for 0. A
 * result that is small by itself, such as 1/83000000, is none.
 */
export function isLeftOver(place: Place, rest: number): boolean {
  if (!isLeftOf(Infinity, rest)) return false; // nor of any smaller number
  for (const number of addedNumbers(place)) if (isLeftOf(number, rest)) return true;
  return false;
}

/** The numbers that were added on the way to a formula's result, the nearest first. */
function* addedNumbers({ model, sheet, address }: Place): Generator<number> {
  const waiting = [{ sheet, address, isAdded: false }];
  const seen = new Set<string>();
  for (const { sheet, address, isAdded } of waiting) {
    const cell = sheet.cells[address];
    if (!cell) continue;
    if (isAdded && cell.type === "number") yield Number(cell.value);
    if (!cell.formula) continue;
    for (const { isAdded, ...area } of areasIn(formulaTree(cell.formula), sheet, model))
      for (const address of addresses(area)) {
        if (waiting.length >= mostCells) break;
        const key = `${address} ${isAdded} ${area.sheet.name}`;
        if (!seen.has(key)) waiting.push({ sheet: area.sheet, address, isAdded });
        seen.add(key);
      }
  }
}

function formulaTree(formula: string): FormulaAstNode {
  try {
    return checkedTree(formula);
  } catch {
    return { kind: "missing" };
  }
}

type Area = CellRectangle & { sheet: WorksheetModel; isAdded: boolean };

/** Turns that are whole are taken off an angle before its sine is found. */
const angleFunctions = ["SIN", "COS", "TAN"];

const addingFunctions = new Set([
  ...angleFunctions,
  ...["SUM", "SUMIF", "SUMIFS", "SUMPRODUCT", "SUBTOTAL", "AVERAGE", "AVERAGEIF", "AVERAGEIFS"],
  ...["FV", "PV", "NPV", "PMT", "IPMT", "PPMT", "CUMIPMT", "CUMPRINC"],
]);

/** Keeps its own stack: a sum of thousands of cells is as deep as it is long. */
function* areasIn(root: FormulaAstNode, from: WorksheetModel, model: Workbook): Generator<Area> {
  const waiting = [{ node: root, isAdded: false }];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { node, isAdded } = next;
    switch (node.kind) {
      case "cell":
      case "range": {
        const sheet = node.sheet === undefined ? from : findWorksheet(model, node.sheet);
        const [first, last] =
          node.kind === "cell" ? [node.point, node.point] : [node.first, node.last];
        if (sheet) yield { sheet, isAdded, ...rectangleBetween(first, last) };
        break;
      }
      case "name": {
        const found = findNamedRange(model, node.sheet ?? from.name, node.name);
        const sheet = found && findWorksheet(model, found.sheet);
        if (sheet && found.ref && found.ref !== "#REF!")
          yield { sheet, isAdded, ...dataRange(found.ref) };
        break;
      }
      case "call": {
        const adds = isAdded || addingFunctions.has(node.name);
        waiting.push(...node.args.toReversed().map((node) => ({ node, isAdded: adds })));
        break;
      }
      case "group":
      case "unary":
        waiting.push({ node: node.value, isAdded });
        break;
      case "binary": {
        const adds = isAdded || node.operator === "+" || node.operator === "-";
        // What is divided by a sum may well be small.
        if (node.operator !== "/") waiting.push({ node: node.right, isAdded: adds });
        waiting.push({ node: node.left, isAdded: adds });
      }
    }
  }
}
