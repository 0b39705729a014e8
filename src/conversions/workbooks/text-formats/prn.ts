// Formatted text: a worksheet as it looks, in columns of blanks. Nothing marks the columns,
// so they begin where every line has a blank before them.

import { cellName } from "../../../formula/cell-address";
import { clearMoment } from "../../../workbook/formats/clear-moment";
import { isDateCode } from "../../../workbook/formats/date-code";
import { isNumberText } from "../../../workbook/model/number-text";
import { addCell, emptySheet } from "../cells/add-cell";
import { usedRange } from "../cells/used-range";
import type { GridCell, GridSheet } from "../grid-workbook";
import { shownText } from "./shown-text";
import { decodeTableText, failOverCell, guardedText, withoutGuard } from "./table-text";
import { typedCell } from "./typed-cell";

const printerCodes = /[\0-\x08\x0b\x0e-\x1f]/g;

export function readPrn(bytes: Uint8Array): GridSheet {
  const lines = decodeTableText(bytes)
    .replace(printerCodes, " ")
    .split(/\r\n?|\n|\f/);
  const sheet = emptySheet("Sheet1");
  const fields = lines.some((line) => line.includes("\t"))
    ? (line: string) => line.split("\t")
    : fixedFields(lines);
  lines.forEach((line, row) => {
    if (line.trim() === "") return;
    fields(line).forEach((field, column) => {
      const text = field.trim();
      if (text === "") return;
      const value = withoutGuard(text);
      addCell(sheet, row, column, value === text ? typedCell(text) : { type: "text", value });
    });
  });
  return sheet;
}

const mostWords = 100_000; // in one line

/** Cuts lines where no line has a character. */
function fixedFields(lines: readonly string[]): (line: string) => string[] {
  const isUsed = new Uint8Array(lines.reduce((width, line) => Math.max(width, line.length), 0));
  for (const line of lines)
    for (let at = 0; at < line.length; at++) if (line[at] !== " ") isUsed[at] = 1;
  const words: number[] = [];
  for (let at = 0; at < isUsed.length; at++) if (isUsed[at] && !isUsed[at - 1]) words.push(at);
  if (words.length > mostWords)
    throw new Error("Import up to 20,000 cells, with up to 100,000 characters per cell.");
  const starts = withoutLongTexts(words, lines);
  return (line) => {
    const fields: string[] = [];
    for (let at = 0; at < starts.length && starts[at]! < line.length; at++)
      fields.push(line.slice(starts[at], starts[at + 1]));
    return fields;
  };
}

/**
 * The words of a long text may stand where no other line has a character between them. They
 * are one column if a single blank sets them apart wherever both are there, and some line
 * hasn't got both. Two numbers are never one text.
 */
function withoutLongTexts(starts: readonly number[], lines: readonly string[]): number[] {
  const isApart = starts.map(() => false); // from the word before
  const together = starts.map(() => 0); // lines
  let filled = 0;
  for (const line of lines) {
    if (line.trim() === "") continue;
    filled += 1;
    let before = "";
    for (let at = 0; at < starts.length && starts[at]! < line.length; at++) {
      const start = starts[at]!;
      const word = line.slice(start, starts[at + 1]).trim();
      if (before && word) {
        together[at]! += 1;
        if (
          line[start] === " " ||
          line[start - 2] === " " ||
          (isNumberText(before) && isNumberText(word))
        )
          isApart[at] = true;
      }
      before = word;
    }
  }
  return starts.filter((_, at) => isApart[at] || together[at] === 0 || together[at] === filled);
}

/** What the grid shows, but for dates: 12/1/26 is another day to others. */
function readableText(cell: GridCell): string {
  const { type, value, formatCode } = cell;
  const isDate = type === "number" && formatCode && isDateCode(formatCode);
  return (isDate && clearMoment(value, formatCode)) || shownText(cell);
}

/** Numbers stand on the right of their column, all else on the left. */
export function writePrn(sheet: GridSheet): Uint8Array {
  const { end } = usedRange(sheet.cells.keys());
  const shown = new Map<string, string>();
  const widths = Array.from({ length: end.col + 1 }, () => 1);
  for (let row = 0; row <= end.row; row++)
    for (let column = 0; column <= end.col; column++) {
      const address = cellName(row, column);
      const cell = sheet.cells.get(address);
      if (!cell) continue;
      const text = cell.type === "text" ? guardedText(cell.value) : readableText(cell);
      if (/[\r\n\t\f]/.test(text))
        failOverCell(
          sheet.name,
          address,
          "has several lines or a tab, which formatted text can’t hold.",
        );
      shown.set(address, text);
      widths[column] = Math.max(widths[column]!, text.length);
    }
  const lines = Array.from({ length: end.row + 1 }, (_, row) =>
    widths
      .map((width, column) => {
        const address = cellName(row, column);
        const text = shown.get(address) ?? "";
        return sheet.cells.get(address)?.type === "number"
          ? text.padStart(width)
          : text.padEnd(width);
      })
      .join("  ")
      .trimEnd(),
  );
  return Buffer.from(`${lines.join("\r\n")}\r\n`);
}
