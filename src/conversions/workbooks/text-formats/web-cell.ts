// What a cell of a web page holds. Pages that a spreadsheet program made tell the exact value
// beside what the cell shows, each program in its own way.

import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { isElapsedCode } from "../../../workbook/formats/date-code";
import { acceptedNumberFormatCode } from "../../../workbook/formats/validate-number-format-code";
import type { GridCell, GridValue } from "../grid-workbook";
import { styledFormat, type PageElement } from "./page-number-formats";
import { typedCell } from "./typed-cell";
import { withoutTexts } from "./without-texts";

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
  const value: GridCell = stored ?? (isText ? { type: "text", value: text } : typedCell(text));
  return value.type !== "text" && formatCode ? { ...value, formatCode } : value;
}

/** What some programs store beside the text that a cell shows. */
function exactValue(cell: PageElement, text: string): GridValue | undefined {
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
  // Errors are stored as 0 there.
  if (number === 0 && isFailure.test(text))
    return { type: "error", value: isWorksheetError(text) ? text : "#VALUE!" };
  return { type: "number", value: number };
}

/** In any language, such as #WERT! */
const isFailure = /^(?:#\p{L}[\p{L}/0]*[!?]?|\p{L}+:\d{3})$/u;

const english = 9; // the lower bits of a language's number

/** A number whose format is in another language has none here. */
function storedFormat(cell: PageElement, formats: ReadonlyMap<string, string>): string | undefined {
  const own = cell("data-z") ?? styledFormat(cell, formats);
  const [, cellLanguage, codeLanguage, code = ""] =
    /^(\d*);(\d+);(.+)$/s.exec(cell("sdnum") ?? "") ?? [];
  const written = own ?? code;
  if (written === "@") return written;
  const language = Number(codeLanguage) || Number(cellLanguage);
  const isEnglish = own !== undefined || (language & 0x3ff) === english;
  return (isEnglish && acceptedNumberFormatCode(written)) || momentFormat(written);
}

const name = /^\p{L}{5,}$/u; // in place of a code, such as BOOLEAN

/** Dates and times would be mere numbers. Other languages call the year or the day by other letters. */
function momentFormat(written: string): string | undefined {
  const code = withoutTexts(written);
  if (isElapsedCode(written)) return "[h]:mm:ss";
  if (!/\p{L}/u.test(code) || /[0#?]/.test(code) || name.test(written)) return undefined;
  if (!code.includes(":")) return "yyyy-mm-dd";
  return /^[hmsap:/ ]+$/i.test(code) ? "h:mm:ss" : "yyyy-mm-dd hh:mm";
}
