// How a cell of a web page tells its exact value beside what it shows: to us, and to other
// programs in the way that those know.

import { escapeAttribute, escapeText } from "../../../core/office/xml/write-xml";
import { isDayCode, isElapsedCode } from "../../../workbook/formats/date-code";
import {
  formatFromCode,
  isDateNumberFormat,
  isPercentCode,
} from "../../../workbook/formats/number-format";
import type { CellType, CellValue } from "../../../workbook/model/workbook-model";
import { withoutTexts } from "./without-texts";

const typeLetters = { number: "n", text: "s", boolean: "b", error: "e" } as const;

type ValueCell = { type: CellType; value: CellValue; formatCode?: string };

/** `webCell` reads it. */
export function cellMarkup(
  cell: ValueCell | { type: "blank" } | undefined,
  shown: string,
  columns = 1,
): string {
  const attributes = {
    ...(columns > 1 && { colspan: String(columns) }),
    ...(cell && cell.type !== "blank" && exactValue(cell)),
  };
  const written = Object.entries(attributes)
    .map(([name, text]) => ` ${name}="${escapeAttribute(text)}"`)
    .join("");
  const text = escapeText(shown.replace(/\r\n?/g, "\n")).replaceAll("\n", "<br>");
  return `<td${written}>${text}</td>`;
}

function exactValue({ type, value, formatCode }: ValueCell): Record<string, string> {
  const own = {
    "data-t": typeLetters[type],
    ...(type !== "error" && { "data-v": String(value) }),
    ...(formatCode && { "data-z": formatCode }),
  };
  if (type === "number") {
    const code = formatCode ? commonCode(formatCode) : "General";
    // In the language of the reader, in which LibreOffice knows no percent.
    const sdnum = `1033;${isPercentCode(code) ? 1033 : 0};${code}`;
    return { ...own, align: "right", sdval: String(value), sdnum };
  }
  if (type === "boolean") return { ...own, sdval: value ? "1" : "0", sdnum: "1033;0;BOOLEAN" };
  if (type !== "text") return own;
  // Otherwise other programs run texts that look like formulas, and make 007 the number 7.
  return { ...own, sdnum: "1033;0;@", style: "mso-number-format:'\\@'" };
}

/** LibreOffice knows a few date formats in web pages. With any other, a date becomes a number. */
function commonCode(code: string): string {
  if (!isDateNumberFormat(formatFromCode(code))) return code;
  if (isElapsedCode(code)) return "[HH]:MM:SS";
  if (!isDayCode(code)) return "HH:MM:SS";
  return /[hs]/i.test(withoutTexts(code)) ? "YYYY-MM-DD HH:MM:SS" : "YYYY-MM-DD";
}
