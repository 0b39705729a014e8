// TEXT takes American formats in every country, and gives another amount for "#.##0,00".

import { readableTree } from "../../../../calculation/areas-read";
import { nodesOf } from "../../../../formula/tree-nodes";
import { americanCode } from "../../../../workbook/formats/american-code";
import { localSpelling } from "../../../../workbook/formats/local-spelling";

/** Says so of a format with the signs of the user's country; the empty text for all other formulas. */
export function misreadFormat(formula: string, spelling = localSpelling): string {
  if (!/\bTEXT\(/i.test(formula)) return "";
  const tree = readableTree(formula);
  for (const node of tree ? nodesOf(tree) : []) {
    const format = node.kind === "call" && node.name === "TEXT" && node.args[1];
    if (!format || format.kind !== "string") continue;
    const meant = americanCode(format.value, spelling);
    if (meant) return `This formula reads "${format.value}" as Americans do. Write "${meant}".`;
  }
  return "";
}
