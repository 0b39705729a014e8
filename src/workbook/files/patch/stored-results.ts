// Finds the results that a worksheet part holds beside its formulas, without a tree of all
// its cells. Like `readPlainCell`, it knows the form that nearly all programs write.

import { readPlainCell } from "../../../core/office/workbooks/sheet-cells";
import type { CellContent } from "../formula-result";

/** By address. Nothing for a part in any other form, which has to be parsed. */
export function storedResults(part: Uint8Array): Map<string, Required<CellContent>> | undefined {
  const bytes = Buffer.from(part.buffer, part.byteOffset, part.length);
  if (mayHideMarkup(bytes)) return undefined;
  const results = new Map<string, Required<CellContent>>();
  for (const text of rowsOf(bytes)) {
    const formula = /<f[ >]/g;
    for (let found = formula.exec(text); found; found = formula.exec(text)) {
      const plain = readPlainCell(text, text.lastIndexOf("<c ", found.index));
      if (!plain || plain.end <= found.index || plain.cell.value === undefined) return undefined;
      const { type, value } = plain.cell;
      results.set(plain.address, { type: type === "n" ? "" : type, value });
      formula.lastIndex = plain.end;
    }
  }
  return results;
}

/** Comments and the like may hold what looks like a cell. */
export const mayHideMarkup = (part: Buffer) => part.includes("<!") || part.lastIndexOf("<?") > 0;

const readAtOnce = 64 * 1024; // bytes

/** The text with some rows at a time: all of it would take fresh memory for each worksheet. */
function* rowsOf(part: Buffer): Generator<string> {
  for (let start = 0; start < part.length;) {
    const next = part.indexOf("</row>", start + readAtOnce);
    const end = next < 0 ? part.length : next;
    yield part.toString("utf8", start, end);
    start = end;
  }
}
