// Ctrl+Shift+V enters cells anew, from their text alone: the browser hands over nothing else.
// That text is what the cells show, such as 0.33 for a third, or a day without its year.

import { isSameNumber } from "../../../../formula/values/same-number";
import { clipboardRows } from "../../../../workbook/edits/cells/clipboard-text";
import { readCopiedCells } from "../../../../workbook/edits/cells/copied-cells";
import { typedValue } from "../../../../workbook/edits/cells/typed-value";
import { numberIn } from "../../../../workbook/formats/format-cell-value";

let latest: { text: string; cells: string } | undefined;

/** `cells` is what `copyCells` gives for the cells that show this text. */
export function rememberShownText(text: string, cells = "") {
  latest = { text, cells };
}

/** Whether this is the text of the cells copied last, and lacks something of their numbers. */
export function hidesNumbers(text: string): boolean {
  if (!latest || text.replaceAll("\r\n", "\n") !== latest.text) return false;
  const texts = clipboardRows(latest.text);
  const rows = readCopiedCells(latest.cells) ?? [];
  return rows.some((cells, row) =>
    cells.some(({ value = "", type }, column) => {
      const number = numberIn(value, type);
      const shown = typedValue(texts[row]?.[column] ?? "")?.value;
      return number !== undefined && !isSameNumber(Number(shown), number);
    }),
  );
}
