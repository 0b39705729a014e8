// Finds the results that a worksheet part holds beside its formulas, without a tree of all
// its cells. Like `readPlainCell`, it knows the form that nearly all programs write.

import { readPlainCell } from "../../../core/office/workbooks/sheet-cells";
import type { CellContent } from "../formula-result";

/** By address. Nothing for a part in any other form, which has to be parsed. */
export function storedResults(part: Uint8Array): Map<string, Required<CellContent>> | undefined {
  const text = Buffer.from(part.buffer, part.byteOffset, part.length).toString();
  if (mayHideMarkup(text)) return undefined;
  const results = new Map<string, Required<CellContent>>();
  const formula = /<f[ >]/g;
  for (let found = formula.exec(text); found; found = formula.exec(text)) {
    const plain = readPlainCell(text, text.lastIndexOf("<c ", found.index));
    if (!plain || plain.end <= found.index || plain.cell.value === undefined) return undefined;
    const { type, value } = plain.cell;
    results.set(plain.address, { type: type === "n" ? "" : type, value });
    formula.lastIndex = plain.end;
  }
  return results;
}

/** Comments and the like may hold what looks like a cell. */
const mayHideMarkup = (text: string) => text.includes("<!") || text.lastIndexOf("<?") > 0;
