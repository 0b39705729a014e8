// TEXT takes "#,##0.00" in every country. Where people write 1.234,50, "#.##0,00" would give 1234.5000.

import { readableTree } from "../../../../calculation/areas-read";
import { nodesOf } from "../../../../formula/tree-nodes";
import { localSpelling } from "../../../../workbook/formats/local-spelling";

/** Says so of a format with the signs of such a country; the empty text for all other formulas. */
export function misreadFormat(formula: string, { decimalSign } = localSpelling): string {
  if (decimalSign !== "," || !/\bTEXT\(/i.test(formula)) return "";
  const tree = readableTree(formula);
  for (const node of tree ? nodesOf(tree) : []) {
    if (node.kind !== "call" || node.name !== "TEXT") continue;
    const format = node.args[1];
    if (format?.kind !== "string" || !isLocal.test(format.value)) continue;
    const american = format.value.replace(signs, (sign) => (sign === "," ? "." : ","));
    return `This formula reads "${format.value}" as Americans do. Write "${american}".`;
  }
  return "";
}

/** With decimals behind a comma, or thousands before a point. */
const isLocal = /0,[0#?]+(?![\d#?.,])|#\.##0/;
const signs = /(?<=[#0?])[.,](?=[#0?])/g;
