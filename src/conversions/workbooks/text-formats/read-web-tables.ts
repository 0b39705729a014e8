// Opens the tables of a web page, each as a worksheet of its own.

import { gridColumns } from "../../../core/model/cell-address";
import { htmlAttribute, parseHtml, type HtmlElement, type HtmlNode } from "../../parse-html";
import { addCell, emptySheet } from "../cells/add-cell";
import type { GridSheet, GridWorkbook } from "../grid-workbook";
import { checkSheetCount } from "../sheet-count";
import { decodeTableText } from "./table-text";
import { classFormats } from "./page-number-formats";
import { webCell } from "./web-cell";

/** Enough for as many cells as a workbook may have, with what pages put around their texts. */
const maxNodes = 600_000;
const widestSpan = 1_000; // as in browsers

export function readWebTables(bytes: Uint8Array): GridWorkbook {
  const page = parseHtml(decodeTableText(bytes, encodingOf(bytes)), { maxNodes });
  const tables = elementsNamed(page, "table");
  if (tables.length === 0)
    throw new Error("This web page has no table. The original file is unchanged.");
  const formats = classFormats(elementsNamed(page, "style").map(ownText));
  const read = tables.map((table, index) => readTable(table, `Sheet${index + 1}`, formats));
  // Pages arrange their parts with tables that hold nothing but other tables.
  const filled = read.filter(({ cells }) => cells.size > 0);
  const sheets = filled.length > 0 ? filled : read.slice(0, 1);
  checkSheetCount(sheets.length);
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

function readTable(
  table: HtmlElement,
  name: string,
  formats: ReadonlyMap<string, string>,
): GridSheet {
  const sheet = emptySheet(name);
  const openRows: number[] = []; // for each column, the row below the cell that reaches down
  rowsOf(table).forEach((row, rowIndex) => {
    let column = 0;
    for (const cell of row.children) {
      if (cell.kind !== "element" || (cell.name !== "td" && cell.name !== "th")) continue;
      while ((openRows[column] ?? 0) > rowIndex) column += 1;
      const columns = span(cell, "colspan");
      const rows = span(cell, "rowspan");
      const value = webCell((name) => htmlAttribute(cell, name), shownText(cell), formats);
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

/** Of a style, which holds nothing else. */
function ownText({ children }: HtmlElement): string {
  return children.map((node) => (node.kind === "text" ? node.text : "")).join("");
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
