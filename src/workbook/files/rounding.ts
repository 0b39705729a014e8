// Tells numbers that differ from numbers that were rounded otherwise. Programs store about 15
// digits, and each adds in its own order: where large numbers cancel each other out, one has
// 0 left and the other 0.00000000003.

import { xlsbFormulaAst } from "../../functions/formula-policy";
import { type CellRectangle, dataRange, rectangleBetween } from "../../formula/cell-address";
import { addresses } from "../../formula/cell-area";
import type { FormulaAstNode } from "../../formula/types";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";
import { findNamedRange, findWorksheet } from "../names/find-name";

/** Rates are found by trial, and lose some digits on the way. */
const lostDigits = 1e-11;

/** What may be left where numbers cancel each other out: in proportion to them, and never much. */
const leftOver = { ofLargest: 1e-13, most: 1e-6 };

const mostCells = 1_000; // to look for large numbers in

type Workbook = Pick<WorkbookModel, "namedRanges"> & { sheets: readonly WorksheetModel[] };
type Place = { model: Workbook; sheet: WorksheetModel; address: string };

/** Whether two results of the formula at a place differ by no more than that. */
export function isRoundingAlone(place: Place, one: number, other: number): boolean {
  const difference = Math.abs(one - other);
  if (difference <= lostDigits * Math.max(Math.abs(one), Math.abs(other))) return true;
  return isLeftOver(place, difference);
}

/** Whether a number is so small beside those that a formula reads that it stands for 0. */
export function isLeftOver(place: Place, number: number): boolean {
  if (Math.abs(number) > leftOver.most) return false;
  for (const each of numbersBehind(place))
    if (Math.abs(number) <= leftOver.ofLargest * Math.abs(each)) return true;
  return false;
}

/** The numbers that a formula reads, and those that they were made of, the nearest first. */
function* numbersBehind({ model, sheet, address }: Place): Generator<number> {
  const waiting = [{ sheet, address }];
  const seen = new Set<string>([`${address} ${sheet.name}`]);
  for (const place of waiting) {
    const cell = place.sheet.cells[place.address];
    if (!cell) continue;
    if (cell.type === "number") yield Number(cell.value);
    if (!cell.formula) continue;
    for (const area of areasIn(formulaTree(cell.formula), place.sheet, model))
      for (const address of addresses(area)) {
        if (waiting.length >= mostCells) break;
        const key = `${address} ${area.sheet.name}`;
        if (!seen.has(key)) waiting.push({ sheet: area.sheet, address });
        seen.add(key);
      }
  }
}

function formulaTree(formula: string): FormulaAstNode {
  try {
    return xlsbFormulaAst(formula);
  } catch {
    return { kind: "missing" };
  }
}

type Area = CellRectangle & { sheet: WorksheetModel };

/** Keeps its own stack: a sum of thousands of cells is as deep as it is long. */
function* areasIn(root: FormulaAstNode, from: WorksheetModel, model: Workbook): Generator<Area> {
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop())
    switch (node.kind) {
      case "cell":
      case "range": {
        const sheet = node.sheet === undefined ? from : findWorksheet(model, node.sheet);
        const [first, last] =
          node.kind === "cell" ? [node.point, node.point] : [node.first, node.last];
        if (sheet) yield { sheet, ...rectangleBetween(first, last) };
        break;
      }
      case "name": {
        const found = findNamedRange(model, node.sheet ?? from.name, node.name);
        const sheet = found && findWorksheet(model, found.sheet);
        if (sheet && found.ref && found.ref !== "#REF!") yield { sheet, ...dataRange(found.ref) };
        break;
      }
      case "call":
        waiting.push(...node.args.toReversed());
        break;
      case "group":
      case "unary":
        waiting.push(node.value);
        break;
      case "binary":
        waiting.push(node.right, node.left);
    }
}
