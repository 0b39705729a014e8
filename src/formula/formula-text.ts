// Prints syntax trees. The text has parentheses around every operation, so it reads
// back to the same tree with other groups in it.

import { getColName } from "./cell-address";
import { quotedSheet } from "./formula-scanner";
import type { CellPoint, FormulaAstNode } from "./types";
import { failWith } from "./values/worksheet-errors";

const deepestPrintedNode = 256;

/**
 * Formula text without "=". Fails with "#NUM!" for a tree of more than 256 levels. Keeps its
 * own stack: a chain of operators is as deep as it is long.
 */
export function formulaExpressionText(root: FormulaAstNode): string {
  let text = "";
  const waiting: (string | FormulaAstNode)[] = [root];
  const depths = [0]; // of each that waits
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    const level = depths.pop()!;
    if (typeof next === "string") {
      text += next;
      continue;
    }
    if (level > deepestPrintedNode) failWith("#NUM!");
    const pieces = nodePieces(next);
    if (typeof pieces === "string") text += pieces;
    else
      for (let at = pieces.length - 1; at >= 0; at--) {
        waiting.push(pieces[at]!);
        depths.push(level + 1);
      }
  }
  return text;
}

function nodePieces(node: FormulaAstNode): string | (string | FormulaAstNode)[] {
  switch (node.kind) {
    case "number":
      return String(node.value);
    case "boolean":
      return node.value ? "TRUE" : "FALSE";
    case "string":
      return `"${node.value.replaceAll('"', '""')}"`;
    case "error":
    case "structured":
      return node.value;
    case "missing":
      return "";
    case "group":
      return ["(", node.value, ")"];
    case "cell":
      return qualifier(node.sheet) + pointText(node.point);
    case "range":
      return `${qualifier(node.sheet)}${pointText(node.first)}:${node.lastWorksheetRelative ? "!" : ""}${pointText(node.last)}`;
    case "name":
      return qualifier(node.sheet) + node.name;
    case "call":
      return callPieces(node.name, node.args);
    case "unary":
      return node.operator === "%"
        ? ["(", node.value, ")%"]
        : [`${node.operator}(`, node.value, ")"];
    case "binary":
      return ["(", node.left, node.operator, node.right, ")"];
  }
  return failWith("#VALUE!"); // a tree from outside with a node of its own
}

function callPieces(name: string, args: readonly FormulaAstNode[]): (string | FormulaAstNode)[] {
  const pieces: (string | FormulaAstNode)[] = [name, "("];
  for (const arg of args) pieces.push(arg, ",");
  if (args.length > 0) pieces.pop();
  pieces.push(")");
  return pieces;
}

function qualifier(sheet: string | undefined): string {
  if (sheet === undefined) return "";
  return sheet === "" ? "!" : quotedSheet(sheet);
}

/** A cell with its "$" marks. */
export function pointText({ row, col, lockColumn, lockRow }: CellPoint): string {
  return `${lockColumn ? "$" : ""}${getColName(col)}${lockRow ? "$" : ""}${row + 1}`;
}
