// What a cell of a web page holds. Pages that a spreadsheet program made tell the exact value
// beside what the cell shows, each program in its own way.

import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { isElapsedCode } from "../../../workbook/formats/date-code";
import { acceptedNumberFormatCode } from "../../../workbook/formats/validate-number-format-code";
import type { GridCell } from "../grid-workbook";
import { styledFormat, type PageElement } from "./page-number-formats";
import { typedCell } from "./typed-cell";
import { withoutTexts } from "./without-texts";

type StoredValue =
  | { type: "number"; value: number }
  | { type: "text"; value: string }
  | { type: "boolean"; value: boolean }
  | { type: "error"; value: string };

/** `text` is what the cell shows, `formats` are the number formats of its page by class. */
export function webCell(
  cell: PageElement,
  text: string,
  formats: ReadonlyMap<string, string>,
): GridCell | undefined {
  const formatCode = storedFormat(cell, formats);
  const isMarked = formatCode === "@" || cell("x:str") !== undefined;
  const isText = isMarked && cell("data-t") === undefined;
  const stored = isText ? undefined : exactValue(cell, text);
  if (!stored && text === "") return undefined;
  const value = stored ?? (isText ? ({ type: "text", value: text } as const) : typedCell(text));
  return value.type !== "text" && formatCode ? { ...value, formatCode } : value;
}

/** What some programs store beside the text that a cell shows. */
function exactValue(cell: PageElement, text: string): StoredValue | undefined {
  const stored = cell("data-v");
  switch (cell("data-t")) {
    case "s":
      return { type: "text", value: stored ?? text };
    case "b":
      return { type: "boolean", value: /^(?:true|1)$/i.test(stored ?? text) };
    case "e":
      return isWorksheetError(text) ? { type: "error", value: text } : undefined;
  }
  const error = cell("x:err");
  if (isWorksheetError(error)) return { type: "error", value: error };
  const truth = cell("x:bool") ?? text;
  if (/^(?:TRUE|FALSE)$/i.test(truth)) return { type: "boolean", value: /^t/i.test(truth) };
  const written = stored ?? cell("sdval") ?? cell("x:num");
  const number = written ? Number(written.replace(/^([-\d]+),/, "$1.")) : NaN; // as in their country
  if (!Number.isFinite(number)) return undefined;
  // Errors are stored as 0 there, and TRUE as 1.
  if (number === 0 && isFailure.test(text))
    return { type: "error", value: isWorksheetError(text) ? text : "#VALUE!" };
  const isTruth = (number === 0 || number === 1) && isNamed(storedCode(cell).code);
  return isTruth && /^\p{L}+$/u.test(text)
    ? { type: "boolean", value: number === 1 }
    : { type: "number", value: number };
}

/** In any language, such as #WERT! */
const isFailure = /^(?:#\p{L}[\p{L}/0]*[!?]?|\p{L}+:\d{3})$/u;

const english = 9; // the lower bits of a language's number

function storedFormat(cell: PageElement, formats: ReadonlyMap<string, string>): string | undefined {
  const own = cell("data-z") ?? styledFormat(cell, formats);
  const { code, isEnglish } = own ? { code: own, isEnglish: true } : storedCode(cell);
  if (code === "" || code === "@") return code || undefined;
  if (isNamed(code)) return undefined;
  return (isEnglish && acceptedNumberFormatCode(code)) || dateFormat(code) || numberFormat(code);
}

function storedCode(cell: PageElement): { code: string; isEnglish: boolean } {
  const [, cellLanguage, codeLanguage, code = ""] =
    /^(\d*);(\d+);(.+)$/s.exec(cell("sdnum") ?? "") ?? [];
  const language = Number(codeLanguage) || Number(cellLanguage);
  return { code, isEnglish: (language & 0x3ff) === english };
}

/** Some formats have a name in place of a code, such as BOOLEAN. */
function isNamed(code: string): boolean {
  return /^\p{L}{5,}$/u.test(code);
}

/** Codes in other languages call the year or the day by other letters. */
function dateFormat(written: string): string | undefined {
  const code = withoutTexts(written);
  const isElapsed = isElapsedCode(written);
  if (!(isElapsed || /\p{L}/u.test(code)) || /[0#?]/.test(code)) return undefined;
  if (isElapsed) return "[h]:mm:ss";
  const hasTime = code.includes(":");
  if (hasTime && /^[hms: ]+$/i.test(code)) return /s/i.test(code) ? "h:mm:ss" : "h:mm";
  return hasTime ? "yyyy-mm-dd hh:mm" : "yyyy-mm-dd";
}

const otherMark: Record<string, string> = { ".": ",", ",": "." };

/** Codes in other languages may have the point and the comma the other way round. */
function numberFormat(written: string): string | undefined {
  const code = written.replace(/\[\p{L}+\]/gu, ""); // colours
  const digits = withoutTexts(code);
  if (/\p{L}/u.test(digits)) return undefined;
  const isSwapped = /\.##0|\d,0/.test(digits);
  const inEnglish = code.replace(/"[^"]*"|\\.|[.,]|(?<=#)[\s’'](?=##0)/g, (part) => {
    if (/^[\s’']$/.test(part)) return ",";
    return (isSwapped && otherMark[part]) || part;
  });
  return acceptedNumberFormatCode(inEnglish);
}
