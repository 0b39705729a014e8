// Where a formula means numbers. Texts in those cells are passed over, compared as texts or lead
// to an error, also where people take them for amounts.

import { nodesOf } from "../../formula/tree-nodes";
import { type Argument, isPlainReference } from "../../formula/types";
import { worksheetFunctions } from "../families";

export type Comparison = Extract<Argument, { kind: "binary" }>;

/** Cells, and the condition that they must meet. */
export type TestedCells = { cells: Argument; condition: Argument };

type NumberReferences = {
  added: Argument[]; // by functions that pass over texts
  tested: TestedCells[];
  compared: Comparison[];
  operands: Argument[]; // of operators that fail with a text
};

export function numberReferences(root: Argument): NumberReferences {
  const added: Argument[] = [];
  const tested: TestedCells[] = [];
  const compared: Comparison[] = [];
  const operands: Argument[] = [];
  for (const node of nodesOf(root)) {
    if (node.kind === "call") {
      const { numbersIn, conditionsIn } = worksheetFunctions.get(node.name) ?? {};
      added.push(...(numbersIn?.(node.args) ?? []));
      tested.push(...testedCells(conditionsIn?.(node.args) ?? []));
    } else if (node.kind === "unary") operands.push(node.value);
    else if (node.kind !== "binary") continue;
    else if (/[-+*/^]/.test(node.operator)) operands.push(node.left, node.right);
    else if (/[<=>]/.test(node.operator)) compared.push(node);
  }
  return {
    added: added.filter(namesCells),
    tested: tested.filter(({ cells }) => namesCells(cells)),
    compared: compared.filter(
      ({ left, right }) => isPlainReference(left) || isPlainReference(right),
    ),
    operands: operands.filter(isPlainReference),
  };
}

/** The ends of a range may be calculated. */
export function namesCells(node: Argument): boolean {
  return isPlainReference(node) || (node.kind === "binary" && node.operator === ":");
}

function testedCells(pairs: readonly Argument[]): TestedCells[] {
  const tested: TestedCells[] = [];
  for (let at = 0; at + 1 < pairs.length; at += 2)
    tested.push({ cells: pairs[at]!, condition: pairs[at + 1]! });
  return tested;
}
