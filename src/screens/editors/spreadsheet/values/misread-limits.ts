// Numbers in the conditions of a formula, such as ">1,250". A workbook gives the same results to all who
// open it, so formulas read them in one way. Whoever writes numbers in another way has to know.

import { nodesOf } from "../../../../formula/tree-nodes";
import type { Argument } from "../../../../formula/types";
import { decimalNumber, worksheetNumberText } from "../../../../formula/values/worksheet-values";
import { isLogicalText } from "../../../../functions/arguments/logical";
import { writtenNumber } from "../../../../functions/text/written-values";
import { typedValue } from "../../../../workbook/edits/cells/typed-value";
import { localSpelling, type Spelling } from "../../../../workbook/formats/local-spelling";

/** One sentence; the empty text where the formula reads them as this user does. */
export function misreadLimit(tree: Argument, spelling: Spelling = localSpelling): string {
  for (const node of nodesOf(tree)) {
    const [, limit] = (node.kind === "string" && /^[<=>]+(.+)$/.exec(node.value)) || [];
    const typed = limit && typedValue(limit, { spelling })?.value;
    if (!limit || typed === undefined || isLogicalText(limit)) continue;
    const written = writtenNumber(limit, false);
    if (written === "unclear date") continue; // which is refused
    const read = decimalNumber(limit) ?? written?.number;
    if (read === Number(typed)) continue;
    const taken = read === undefined ? "text" : worksheetNumberText(read);
    return `This formula takes ${limit} for ${taken.replace(".", spelling.decimalSign)}.`;
  }
  return "";
}
