// Excel 2003 XML stores formulas in R1C1 notation, in which a name such as C1.total reads as
// a column and the rest.

import { checkedTree } from "../../../functions/formula-policy";
import { nodesOf } from "../../../formula/tree-nodes";
import type { FormulaAstNode } from "../../../formula/types";

const suspicious = /[RC]\d+\./i;
const readsAsReference = /^[RC]\d+\./i;

/** Refuses a formula that would mean something else in the file. */
export function assertLegacyXmlFormulaNames(formula: string): void {
  if (suspicious.test(formula) && usesSuchName(checkedTree(formula)))
    throw new Error(
      "Excel 2003 XML cannot safely preserve formulas that reference names such as C1.foo. Save an XLSX, XLS or XLSB copy to retain your formulas.",
    );
}

function usesSuchName(tree: FormulaAstNode): boolean {
  for (const node of nodesOf(tree))
    if (node.kind === "name" && readsAsReference.test(node.name)) return true;
  return false;
}
