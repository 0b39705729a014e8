// Data Interchange Format: pairs of lines, the first with a type and a number, the second
// with the text. It holds numbers, texts and Booleans, but neither formulas nor formats. Numbers are
// plain decimals in every country. Dates are written out: other programs know them so.

import { cellName } from "../../../formula/cell-address";
import {
  worksheetErrorCode,
  worksheetErrorText,
} from "../../../formula/values/worksheet-error-codes";
import { clearMoment } from "../../../workbook/formats/clear-moment";
import { isDateCode } from "../../../workbook/formats/date-code";
import { addCell, emptySheet } from "../cells/add-cell";
import { usedRange } from "../cells/used-range";
import type { GridCell, GridSheet, GridValue } from "../grid-workbook";
import {
  decodeTableText,
  failIncomplete,
  failOverCell,
  guardedText,
  westernText,
  withoutGuard,
} from "./table-text";
import { typedCell } from "./typed-cell";

export function readDif(bytes: Uint8Array): GridSheet {
  const lines = decodeTableText(bytes).split(/\r\n?|\n/);
  const sheet = emptySheet("Sheet1");
  let at = lines.findIndex((line) => line.trim() === "DATA") + 3;
  if (at < 3) failIncomplete("DIF");
  let row = -1;
  let column = 0;
  while (at + 1 < lines.length) {
    const [, type, number = ""] = /^([^,]*),?(.*)$/.exec(lines[at]!)!;
    const end = Number(type) === 1 ? textEnd(lines, at + 1) : at + 2;
    const text = lines
      .slice(at + 1, end)
      .join("\n")
      .trim();
    at = end;
    if (Number(type) === -1) {
      if (text === "EOD") return sheet;
      if (text !== "BOT") failIncomplete("DIF");
      row += 1;
      column = 0;
      continue;
    }
    const value = Number(type) === 1 ? textValue(text) : numberValue(number.trim(), text);
    if (row < 0 || !value) failIncomplete("DIF");
    if (value.type !== "blank") addCell(sheet, row, column, value);
    column += 1;
  }
  return failIncomplete("DIF"); // the last rows would be missing without a word
}

/** A text may have several lines. It ends with the quotation mark before the next pair. */
function textEnd(lines: readonly string[], start: number): number {
  if (!lines[start]!.trimStart().startsWith('"')) return start + 1;
  for (let at = start; at < lines.length; at++) {
    const isClosed = /"\s*$/.test(lines[at]!) && (at > start || lines[at]!.trim().length > 1);
    if (isClosed && /^\s*-?\d+\s*,/.test(lines[at + 1] ?? "")) return at + 1;
  }
  return lines.length;
}

function textValue(text: string): GridValue {
  const value = text.startsWith('"') ? text.slice(1, -1).replaceAll('""', '"') : text;
  return value === "" ? { type: "blank" } : { type: "text", value: withoutGuard(value) };
}

function numberValue(number: string, indicator: string): GridCell | undefined {
  switch (indicator.toUpperCase()) {
    case "TRUE":
      return { type: "boolean", value: true };
    case "FALSE":
      return { type: "boolean", value: false };
    case "NA":
      return { type: "error", value: "#N/A" };
    case "ERROR": // which one only our own files tell
      return { type: "error", value: worksheetErrorText(Number(number)) ?? "#VALUE!" };
  }
  if (number === "") return undefined;
  const plain = Number(number);
  if (Number.isFinite(plain)) return { type: "number", value: plain };
  return typedCell(number); // other programs write dates and percentages as they look
}

/** In windows-1252, as other programs expect it. */
export function writeDif(sheet: GridSheet): Uint8Array {
  const { end } = usedRange(sheet.cells.keys());
  const lines = ["TABLE", "0,1", '""'];
  lines.push("VECTORS", `0,${end.col + 1}`, '""', "TUPLES", `0,${end.row + 1}`, '""');
  lines.push("DATA", "0,0", '""');
  const pieces = [westernText(`${lines.join("\r\n")}\r\n`)!];
  for (let row = 0; row <= end.row; row++) {
    pieces.push(westernText("-1,0\r\nBOT\r\n")!);
    for (let column = 0; column <= end.col; column++) {
      const address = cellName(row, column);
      const cell = sheet.cells.get(address) ?? { type: "blank" };
      const pair = westernText(`${cellPair(cell)}\r\n`);
      if (!pair) failOverCell(sheet.name, address, "has characters that DIF files can’t hold.");
      pieces.push(pair);
    }
  }
  return Buffer.concat([...pieces, westernText("-1,0\r\nEOD\r\n")!]);
}

function cellPair({ type, value, formatCode }: GridCell): string {
  switch (type) {
    case "number":
      return `0,${(formatCode && isDateCode(formatCode) && clearMoment(value, formatCode)) || value}\r\nV`;
    case "boolean":
      return value ? "0,1\r\nTRUE" : "0,0\r\nFALSE";
    case "error": {
      if (value === "#N/A") return "0,0\r\nNA";
      const code = worksheetErrorCode(value);
      return code ? `0,${code}\r\nERROR` : `1,0\r\n"${value}"`;
    }
    case "text":
      return `1,0\r\n"${guardedText(value).replaceAll('"', '""')}"`;
    case "blank":
      return '1,0\r\n""';
  }
}
