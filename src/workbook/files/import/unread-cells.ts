// Finds references that other programs follow and the calculator refuses. It has an error
// for them, which COUNT or IFERROR would turn into a wrong result that looks like a right one.

import { mostCells } from "../../../formula/calculation/references";
import { xlsbFormulaAst } from "../../../formula/formula-tree";
import { rectangleBetween } from "../../../formula/cell-address";
import type { FormulaAstNode } from "../../../formula/types";
import { rangeCells } from "../../rules/rule-range";

/**
 * Whole columns and rows, such as B:B, and the same cells of several worksheets, such as
 * Jan:Dec!B2, are written in a form of their own.
 */
export type UnreadCells = "other form" | "too many";

/**
 * Letters or digits alone before a colon, a worksheet after it, or a range that may be
 * large. Most formulas have none.
 */
const suspicious = /[A-Z]:|(?:^|[^A-Z$\d])\d+:|:[^\s,():!]+!|:\$?(?:[A-Z]{2}|[A-Z]\$?\d{4})/i;

/** Nothing for a formula that isn't understood at all. */
export function unreadCells(formula: string): UnreadCells | undefined {
  if (!suspicious.test(formula)) return undefined;
  try {
    return unreadIn(xlsbFormulaAst(formula));
  } catch {
    return undefined;
  }
}

function unreadIn(node: FormulaAstNode): UnreadCells | undefined {
  switch (node.kind) {
    case "range":
      return rangeCells(rectangleBetween(node.first, node.last)) > mostCells
        ? "too many"
        : undefined;
    case "binary":
      if (node.operator === ":" && hasOtherForm(node.left, node.right)) return "other form";
      return unreadIn(node.left) ?? unreadIn(node.right);
    case "call":
      for (const argument of node.args) {
        const found = unreadIn(argument);
        if (found) return found;
      }
      return undefined;
    case "group":
    case "unary":
      return unreadIn(node.value);
    default:
      return undefined;
  }
}

function hasOtherForm(first: FormulaAstNode, last: FormulaAstNode): boolean {
  return isLine(first) || isLine(last) || isWorksheetRun(first, last);
}

/** The end of a range that is no cell: the letters read as a name, the digits as a number. */
function isLine(node: FormulaAstNode): boolean {
  return node.kind === "number" || (node.kind === "name" && /^[A-Z]{1,3}$/i.test(node.name));
}

/** A worksheet's name reads as a defined name or, like Q1, as a cell. */
function isWorksheetRun(first: FormulaAstNode, last: FormulaAstNode): boolean {
  const isPlain = (first.kind === "name" || first.kind === "cell") && first.sheet === undefined;
  return isPlain && last.kind === "cell" && last.sheet !== undefined;
}
