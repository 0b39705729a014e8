// Opens the tables of a web page, each as a worksheet of its own. Pages that a spreadsheet
// program made also tell the exact value of a cell beside what it shows.

import { gridColumns } from "../../../core/model/cell-address";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { validateNumberFormatCode } from "../../../workbook/formats/validate-number-format-code";
import { htmlAttribute, parseHtml, type HtmlElement, type HtmlNode } from "../../parse-html";
import { addCell, emptySheet } from "../cells/add-cell";
import { typedField } from "../delimited/read-delimited";
import type { GridCell, GridSheet, GridValue, GridWorkbook } from "../grid-workbook";
import { decodeTableText } from "./table-text";
import { withoutTexts } from "./without-texts";

/** Enough for as many cells as a workbook may have, with what pages put around their texts. */
const maxNodes = 600_000;
const mostTables = 50;
const widestSpan = 1_000; // as in browsers

export function readWebTables(bytes: Uint8Array): GridWorkbook {
  const page = parseHtml(decodeTableText(bytes, encodingOf(bytes)), { maxNodes });
  const tables = elementsNamed(page, "table");
  if (tables.length === 0)
    throw new Error("This web page has no table. The original file is unchanged.");
  const read = tables.map((table, index) => readTable(table, `Sheet${index + 1}`));
  // Pages arrange their parts with tables that hold nothing but other tables.
  const filled = read.filter(({ cells }) => cells.size > 0);
  if (filled.length > mostTables) throw new Error("Use 1–50 worksheets.");
  const sheets = filled.length > 0 ? filled : read.slice(0, 1);
  return {
    sheets: sheets.map((sheet, index) => ({ ...sheet, name: `Sheet${index + 1}` })),
    date1904: false,
    names: [],
  };
}

/** As the page itself names it near its beginning. */
function encodingOf(bytes: Uint8Array): string | undefined {
  const start = Buffer.from(bytes.subarray(0, 4_096)).toString("latin1");
  return /<meta\b[^>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(start)?.[1];
}

function readTable(table: HtmlElement, name: string): GridSheet {
  const sheet = emptySheet(name);
  const openRows: number[] = []; // for each column, the row below the cell that reaches down
  rowsOf(table).forEach((row, rowIndex) => {
    let column = 0;
    for (const cell of row.children) {
      if (cell.kind !== "element" || (cell.name !== "td" && cell.name !== "th")) continue;
      while ((openRows[column] ?? 0) > rowIndex) column += 1;
      const columns = span(cell, "colspan");
      const rows = span(cell, "rowspan");
      const value = cellContent(cell);
      if (value) addCell(sheet, rowIndex, column, value);
      if (column >= gridColumns) break;
      if (columns > 1 || rows > 1)
        sheet.merges.push({
          start: { row: rowIndex, col: column },
          end: { row: rowIndex + rows - 1, col: column + columns - 1 },
        });
      for (const end = column + columns; column < end; column += 1)
        openRows[column] = rowIndex + rows;
    }
  });
  return sheet;
}

function span(cell: HtmlElement, name: string): number {
  const number = Number.parseInt(htmlAttribute(cell, name) ?? "", 10);
  return number >= 1 ? Math.min(number, widestSpan) : 1;
}

function cellContent(cell: HtmlElement): GridCell | undefined {
  const text = shownText(cell);
  const formatCode = storedFormat(cell);
  const isMarked = formatCode === "@" || htmlAttribute(cell, "x:str") !== undefined;
  const isText = isMarked && htmlAttribute(cell, "data-t") === undefined;
  const value = isText ? asText(text) : (exactValue(cell, text) ?? typedText(text));
  return value && formatCode && value.type !== "text" ? { ...value, formatCode } : value;
}

function asText(text: string): GridValue | undefined {
  return text === "" ? undefined : { type: "text", value: text };
}

function typedText(text: string): GridValue | undefined {
  return text === "" ? undefined : (typedField(text) as GridValue);
}

/** What some programs store beside the text that a cell shows. */
function exactValue(cell: HtmlElement, text: string): GridValue | undefined {
  const stored = htmlAttribute(cell, "data-v");
  switch (htmlAttribute(cell, "data-t")) {
    case "s":
      return { type: "text", value: stored ?? text };
    case "b":
      return { type: "boolean", value: /^(?:true|1)$/i.test(stored ?? text) };
    case "e":
      return isWorksheetError(text) ? { type: "error", value: text } : undefined;
  }
  if (/^(?:TRUE|FALSE)$/i.test(text)) return { type: "boolean", value: /^t/i.test(text) };
  const written = stored ?? htmlAttribute(cell, "sdval") ?? htmlAttribute(cell, "x:num");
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

function storedFormat(cell: HtmlElement): string | undefined {
  const own = htmlAttribute(cell, "data-z");
  const { code, isEnglish } = own ? { code: own, isEnglish: true } : storedCode(cell);
  if (code === "" || code === "@") return code || undefined;
  if (isNamed(code)) return undefined;
  return (isEnglish && acceptedCode(code)) || dateFormat(code) || numberFormat(code);
}

function storedCode(cell: HtmlElement): { code: string; isEnglish: boolean } {
  const [, cellLanguage, codeLanguage, code = ""] =
    /^(\d*);(\d+);(.+)$/s.exec(htmlAttribute(cell, "sdnum") ?? "") ?? [];
  const language = Number(codeLanguage) || Number(cellLanguage);
  return { code, isEnglish: (language & 0x3ff) === english };
}

/** Some formats have a name in place of a code, such as BOOLEAN. */
function isNamed(code: string): boolean {
  return /^\p{L}{5,}$/u.test(code);
}

function acceptedCode(code: string): string | undefined {
  try {
    return validateNumberFormatCode(code);
  } catch {
    return undefined; // the value is there all the same
  }
}

/** Codes in other languages call the year or the day by other letters. */
function dateFormat(written: string): string | undefined {
  const code = withoutTexts(written);
  const isElapsed = /\[[hms]+\]/i.test(written);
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
  return acceptedCode(inEnglish);
}

// --- The page -----------------------------------------------------------------

/** In the order of the page, those within others included. */
function elementsNamed(root: HtmlElement, name: string): HtmlElement[] {
  const found: HtmlElement[] = [];
  const waiting: HtmlNode[] = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (node.kind !== "element") continue;
    if (node.name === name) found.push(node);
    for (let at = node.children.length - 1; at >= 0; at--) waiting.push(node.children[at]!);
  }
  return found;
}

function rowsOf(table: HtmlElement): HtmlElement[] {
  return table.children.flatMap((child) => {
    if (child.kind !== "element") return [];
    if (child.name === "tr") return child;
    return /^t(?:head|body|foot)$/.test(child.name) ? rowsOf(child) : [];
  });
}

const unseen = new Set(["comment", "script", "style", "template", "table", "title"]);
const blocks = new Set(["p", "div", "li", "ul", "ol", "h1", "h2", "h3", "h4", "h5", "h6", "pre"]);

/** With line breaks where the page has them, and single blanks. */
function shownText(cell: HtmlElement): string {
  let text = "";
  const waiting: (HtmlNode | "\n")[] = [...cell.children].reverse();
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (node === "\n") text += node;
    else if (node.kind === "text") text += node.text.replace(/[ \t\n\r\f]+/g, " ");
    else if (node.kind !== "element" || unseen.has(node.name)) continue;
    else if (node.name === "br") text += "\n";
    else {
      const isBlock = blocks.has(node.name);
      if (isBlock) waiting.push("\n");
      for (let at = node.children.length - 1; at >= 0; at--) waiting.push(node.children[at]!);
      if (isBlock && text.trim() !== "" && !text.endsWith("\n")) text += "\n";
    }
  }
  return text
    .replaceAll("\u00a0", " ")
    .replace(/ *\n */g, "\n")
    .replace(/ {2,}/g, " ")
    .trim();
}
