// Number formats as macros see them: their codes, and what they make of a cell's number.

import {
  formatFromCode,
  isDateNumberFormat,
  numberFormatCode,
  type NumberFormatFields,
} from "../../../workbook/formats/number-format";
import { hasLiteralScientificCode } from "../../../workbook/formats/scientific-literal";
import { validateNumberFormatCode } from "../../../workbook/formats/validate-number-format-code";

type Format = NumberFormatFields | undefined;

// --- What a number is -----------------------------------------------------------

/** Whether the format shows a day. Times alone stay numbers. */
export function isVbaCalendarFormat(format: Format): boolean {
  if (!format?.numberFormat || !isDateNumberFormat(format)) return false;
  const code = numberFormatCode(format);
  if (hasLiteralScientificCode(code)) return false;
  const parts = dateParts(code);
  if (parts.some((part) => /^[ydebg]/.test(part))) return true;
  return parts.some(
    (part, at) =>
      part.startsWith("m") &&
      (part.length > 2 || !(parts[at - 1]?.startsWith("h") || parts[at + 1]?.startsWith("s"))),
  );
}

const datePart = /"[^"]*"?|[\\_*].?|\[([^\]]*)\]?|AM\/PM|A\/P|([ymdhsebg])\2*/gisu;

/** The runs of letters that stand for a part of a date, in lower case. */
function dateParts(code: string): string[] {
  return [...code.matchAll(datePart)].flatMap(([written, bracket, letter]) => {
    if (bracket !== undefined) return elapsedTime(bracket.toLowerCase());
    return letter ? [written.toLowerCase()] : [];
  });
}

/** `[mm]` are minutes, and no month. */
function elapsedTime(inside: string): string[] {
  if (/^m+$/.test(inside)) return ["n"];
  return /^(h+|s+)$/.test(inside) ? [inside[0]!] : [];
}

export function isCurrencyFormat(format: Format): boolean {
  const category = format?.numberFormat;
  if (category === "currency" || category === "accounting") return true;
  if (category !== "custom") return false;
  const shown = numberFormatCode(format)
    .replace(/\\./gsu, "")
    .replace(/"([^"]*)"/g, (_, text: string) => (/^\s*[$€£¥]\s*$/.test(text) ? text : ""));
  return /[$€£¥]/.test(shown);
}

// --- Codes ----------------------------------------------------------------------

const symbol = /\[[^\]]*\]?|"\$"|"[^"]*"?|[_*].|\\(.)/gsu;
const needsNoEscape = /[cfijklopqtuvwxz1-9+() !^&~{}<>|-]/i;

/** The code as macros know it, without quotes and escapes that do nothing. */
function officeNumberFormat(code: string): string {
  validateNumberFormatCode(code);
  if (code.toLowerCase() === "general") return "General";
  return code.replace(symbol, (written, escaped?: string) => {
    if (written === '"$"') return "$";
    return escaped && needsNoEscape.test(escaped) ? escaped : written;
  });
}

export function officeNumberFormatCode(format: Format): string {
  return officeNumberFormat(numberFormatCode(format));
}

const keptAsWritten = ["date", "datetime", "currency", "accounting"];

/** What a macro's code lays over the format of a cell. */
export function officeFormatFromCode(code: string): NumberFormatFields {
  const format = formatFromCode(code);
  return keptAsWritten.includes(format.numberFormat!)
    ? { numberFormat: "custom", formatCode: code }
    : format;
}
