import type { FormulaAstNode } from "./types";

/**
 * All nodes of a formula, as they are written. Keeps its own stack: a sum of thousands of cells
 * is as deep as it is long.
 */
export function* nodesOf(root: FormulaAstNode): Generator<FormulaAstNode> {
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    yield node;
    waiting.push(...partsOf(node).toReversed());
  }
}

export function partsOf(node: FormulaAstNode): readonly FormulaAstNode[] {
  switch (node.kind) {
    case "call":
      return node.args;
    case "binary":
      return [node.left, node.right];
    case "group":
    case "unary":
      return [node.value];
  }
  return [];
}

/** The same node around other parts. */
export function withParts(node: FormulaAstNode, parts: readonly FormulaAstNode[]): FormulaAstNode {
  switch (node.kind) {
    case "call":
      return { ...node, args: parts };
    case "binary":
      return { ...node, left: parts[0]!, right: parts[1]! };
    case "group":
    case "unary":
      return { ...node, value: parts[0]! };
  }
  return node;
}
