// Finds references that other programs follow and the calculator refuses, also where no formula
// has come to them yet, as in IF(A1>0,SUM(B:B),0).

import { isWholeLine } from "../../../../calculation/reference-expressions";
import { mostCells } from "../../../../calculation/sheet-area";
import { rectangleBetween } from "../../../../formula/cell-address";
import { rangeCells } from "../../../../formula/cell-area";
import { nodesOf } from "../../../../formula/tree-nodes";
import { checkedTree } from "../../../../functions/formula-policy";
import type { FormulaAstNode } from "../../../../formula/types";
import type { ImportIssue } from "./import-issues";

/**
 * Letters or digits alone before a colon, a worksheet after it, or a range that may be
 * large. Most formulas have none.
 */
const suspicious = /[A-Z]:|(?:^|[^A-Z$\d])\d+:|:[^\s,():!]+!|:\$?(?:[A-Z]{2}|[A-Z]\$?\d{4})/i;

/** Nothing for a formula that isn't understood at all. */
export function unreadReference(formula: string): ImportIssue | undefined {
  if (!suspicious.test(formula)) return undefined;
  try {
    return unreadIn(checkedTree(formula));
  } catch {
    return undefined;
  }
}

function unreadIn(tree: FormulaAstNode): ImportIssue | undefined {
  for (const node of nodesOf(tree)) {
    if (node.kind === "range" && rangeCells(rectangleBetween(node.first, node.last)) > mostCells)
      return "calculations above the local calculation limit; saved cell values are shown";
    const isRange = node.kind === "binary" && node.operator === ":";
    if (isRange && (isWholeLine(node.left) || isWholeLine(node.right) || isWorksheetRun(node)))
      return "formula syntax or named ranges that are not supported yet";
  }
  return undefined;
}

type BinaryNode = Extract<FormulaAstNode, { kind: "binary" }>;

/**
 * The same cells of several worksheets, such as Jan:Dec!B2. The first worksheet's name
 * reads as a defined name or, like Q1, as a cell.
 */
function isWorksheetRun({ left: first, right: last }: BinaryNode): boolean {
  const isPlain = (first.kind === "name" || first.kind === "cell") && first.sheet === undefined;
  return isPlain && last.kind === "cell" && last.sheet !== undefined;
}
