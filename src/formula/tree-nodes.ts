import type { FormulaAstNode } from "./types";

/**
 * All nodes of a formula, as they are written. Keeps its own stack: a sum of thousands of cells
 * is as deep as it is long.
 */
export function* nodesOf(root: FormulaAstNode): Generator<FormulaAstNode> {
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    yield node;
    if (node.kind === "call") waiting.push(...node.args.toReversed());
    else if (node.kind === "binary") waiting.push(node.right, node.left);
    else if (node.kind === "group" || node.kind === "unary") waiting.push(node.value);
  }
}
