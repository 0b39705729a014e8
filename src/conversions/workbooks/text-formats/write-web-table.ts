// Writes a worksheet as a web page with one table. Cells show what the grid shows, and tell
// their exact value beside it: to us, and to other programs in the way that those know.

import { escapeAttribute, escapeText } from "../../../core/office/xml/write-xml";
import { cellName } from "../../../formula/cell-address";
import { isDayCode, isElapsedCode } from "../../../workbook/formats/date-code";
import {
  formatFromCode,
  isDateNumberFormat,
  isPercentCode,
} from "../../../workbook/formats/number-format";
import { usedRange } from "../cells/used-range";
import { withoutTexts } from "../../../workbook/formats/without-texts";
import type { GridCell, GridSheet } from "../grid-workbook";
import { shownText } from "./shown-text";

export function writeWebTable(sheet: GridSheet): Uint8Array {
  const { end } = usedRange(sheet.cells.keys());
  const spans = columnSpans(sheet);
  const rows: string[] = [];
  for (let row = 0; row <= end.row; row++) {
    let cells = "";
    for (let column = 0; column <= end.col; column++) {
      const address = cellName(row, column);
      const span = spans.get(address) ?? 1;
      const attributes = span > 1 ? ` colspan="${span}"` : "";
      cells += cellMarkup(sheet.cells.get(address), attributes);
      column += span - 1;
    }
    rows.push(`<tr>${cells}</tr>`);
  }
  return Buffer.from(
    '<!DOCTYPE html>\n<html><head><meta charset="utf-8">' +
      `<title>${escapeText(sheet.name)}</title></head><body><table>\n` +
      `${rows.join("\n")}\n</table></body></html>\n`,
  );
}

/** Merged cells that hide a value stay apart: the page would lose it. */
function columnSpans({ cells, merges }: GridSheet): Map<string, number> {
  const spans = new Map<string, number>();
  for (const { start, end } of merges) {
    const covered = Array.from({ length: end.col - start.col }, (_, at) =>
      cells.get(cellName(start.row, start.col + at + 1)),
    );
    if (covered.every((cell) => (cell?.value ?? "") === ""))
      spans.set(cellName(start.row, start.col), covered.length + 1);
  }
  return spans;
}

const typeLetters = { number: "n", text: "s", boolean: "b", error: "e", blank: "z" } as const;

function cellMarkup(cell: GridCell | undefined, attributes: string): string {
  if (!cell || cell.type === "blank") return `<td${attributes}></td>`;
  const { type, value, formatCode } = cell;
  const add = (name: string, text: string) => {
    attributes += ` ${name}="${escapeAttribute(text)}"`;
  };
  add("data-t", typeLetters[type]);
  if (type !== "error") add("data-v", String(value));
  if (formatCode) add("data-z", formatCode);
  if (type === "number") {
    add("sdval", String(value));
    const code = formatCode ? commonCode(formatCode) : "General";
    // In the language of the reader, in which LibreOffice knows no percent.
    add("sdnum", `1033;${isPercentCode(code) ? 1033 : 0};${code}`);
  }
  // Otherwise other programs run texts that look like formulas, and make 007 the number 7.
  if (type === "text") {
    add("sdnum", "1033;0;@");
    add("style", "mso-number-format:'\\@'");
  }
  const shown = escapeText(shownText(cell).replace(/\r\n?/g, "\n"));
  return `<td${attributes}>${shown.replaceAll("\n", "<br>")}</td>`;
}

/** LibreOffice knows a few date formats in web pages. With any other, a date becomes a number. */
function commonCode(code: string): string {
  if (!isDateNumberFormat(formatFromCode(code))) return code;
  if (isElapsedCode(code)) return "[HH]:MM:SS";
  if (!isDayCode(code)) return "HH:MM:SS";
  return /[hs]/i.test(withoutTexts(code)) ? "YYYY-MM-DD HH:MM:SS" : "YYYY-MM-DD";
}
