// Which cells a formula adds up. Only those that stand in a total as they are: whoever writes
// SUM(IF(ISTEXT(B2),0,B2)) knows what is in his cells.

import { isReference, readableTree } from "../../calculation/areas-read";
import { nodesOf } from "../../formula/tree-nodes";
import type { Argument } from "../../formula/types";

export type Total = {
  numbers: readonly Argument[]; // references; none where cells are only counted
  conditions: readonly { cells: Argument; wanted: Argument }[]; // on the cells of each line
};

/** None in a formula that can't be read. */
export function totalsIn(formula = ""): Total[] {
  if (!anyTotal.test(formula)) return []; // reading thousands of others would take a second
  const tree = readableTree(formula);
  return [...(tree ? nodesOf(tree) : [])].flatMap(totalOf);
}

/** Of SUBTOTAL. They give how many values there are, whatever these are. */
const countingSubtotals = [2, 3, 102, 103];

const anyTotal = /SUM|AVERAGE|MIN|MAX|PRODUCT|MEDIAN|SUBTOTAL|COUNTIF/i;
const plainTotals = /^(SUM|AVERAGE|MIN|MAX|PRODUCT|MEDIAN|SUMPRODUCT|SUBTOTAL)$/;
const conditionalTotals = /^(SUM|AVERAGE|COUNT)IF(S?)$/;

function totalOf(node: Argument): Total | [] {
  if (node.kind !== "call") return [];
  const { name, args } = node;
  const [first] = args;
  if (plainTotals.test(name)) {
    const isCount =
      name === "SUBTOTAL" && first?.kind === "number" && countingSubtotals.includes(first.value);
    return isCount ? [] : { numbers: args.filter(isReference), conditions: [] };
  }
  const [, kind, takesSeveral] = conditionalTotals.exec(name) ?? [];
  if (!kind || !first) return [];
  const isNumbersFirst = kind !== "COUNT" && takesSeveral;
  const tested = isNumbersFirst ? args.slice(1) : args;
  const conditions = tested.flatMap((cells, at) => {
    const wanted = tested[at + 1];
    return at % 2 === 0 && wanted ? { cells, wanted } : [];
  });
  if (kind === "COUNT") return { numbers: [], conditions };
  return { numbers: [isNumbersFirst ? first : (args[2] ?? first)], conditions };
}
