// Cells on their way from and to other programs. Their text is what they show, often rounded, and
// its dates may be those of another country. The web page beside it tells the exact values.

import { cellInputText } from "../../../../workbook/edits/cells/cell-input-text";
import { clipboardRows } from "../../../../workbook/edits/cells/clipboard-text";
import { readCopiedCells, type CopiedCell } from "../../../../workbook/edits/cells/copied-cells";
import { longestPaste } from "../../../../workbook/edits/cells/paste-cells";
import {
  formatFromCode,
  isGeneral,
  numberFormatCode,
} from "../../../../workbook/formats/number-format";
import type { CellType } from "../../../../workbook/model/workbook-model";
import { cellMarkup } from "../../../../workbook/web-page/cell-markup";
import { classFormats } from "../../../../workbook/web-page/page-number-formats";
import { webCell } from "../../../../workbook/web-page/web-cell";

/**
 * `copied` is what `copyCells` gives. One cell alone has no table around it: so letters take it as
 * a text, and spreadsheet programs still read its value.
 */
export function pageOfCells(copied: string, texts: readonly (readonly string[])[]): string {
  const rows = readCopiedCells(copied)!.map((cells, row) =>
    cells.map((cell, column) => cellMarkup(exactCell(cell), texts[row]![column]!)),
  );
  if (rows.flat().length === 1) return `<span>${rows[0]![0]!}</span>`;
  return `<table>${rows.map((cells) => `<tr>${cells.join("")}</tr>`).join("")}</table>`;
}

function exactCell({ value, type, format }: CopiedCell) {
  if (value === undefined) return undefined;
  const plainType = typeof value === "string" ? "text" : typeof value;
  const formatCode = isGeneral(format) ? undefined : numberFormatCode(format);
  return { value, type: type ?? (plainType as CellType), formatCode };
}

/** As `copyCells` gives them. Nothing for a page without a table, whose text is all there is. */
export function cellsInPage(html: string, text: string): string | undefined {
  if (!html || text.length > longestPaste) return undefined;
  const page = new DOMParser().parseFromString(html, "text/html");
  const table = page.querySelector("table");
  if (!table) return undefined;
  const styles = [...page.querySelectorAll("style")];
  const formats = classFormats(styles.map(({ textContent }) => textContent));
  for (const style of styles) style.remove();
  const elements = cellElements(table);
  const lines = clipboardRows(text);
  // Text editors and browsers begin a new line within a row, too.
  const isTorn = lines.length !== elements.length;
  if (isTorn && !isWholeContent(table, page)) return undefined;
  const texts = isTorn ? elements.map((cells) => Array.from(cells, textOf)) : lines;
  const rows = texts.map((fields, row) =>
    fields.map((shown, column) => {
      const element = elements[row]?.[column];
      return copiedCell(element, withLineEnds(shown, element), formats);
    }),
  );
  return JSON.stringify(rows);
}

function copiedCell(
  element: Element | undefined,
  shown: string,
  formats: ReadonlyMap<string, string>,
): CopiedCell {
  const cell =
    element && webCell((name) => element.getAttribute(name) ?? undefined, shown, formats);
  if (!cell || cell.isWritten) return { value: shown, isTyped: true };
  const { type, value, formatCode } = cell;
  if (formatCode) return { type, value, format: formatFromCode(formatCode) };
  // A long number that is typed gets a format in which it shows whole.
  return type === "number"
    ? { value: cellInputText({ type, value }), isTyped: true }
    : { type, value };
}

/** Tables in which a page arranges its parts are none of cells. */
function isWholeContent(table: HTMLTableElement, { body }: Document): boolean {
  const words = ({ textContent }: Node) => textContent!.replace(/\s/g, "");
  const isOfCells = !table.querySelector("table") && table.querySelectorAll("td, th").length > 1;
  return isOfCells && words(body) === words(table);
}

/** Some programs write the lines of a cell behind each other in the plain text. */
function withLineEnds(shown: string, cell: Element | undefined): string {
  const lines = textOf(cell);
  return lines.replaceAll("\n", " ") === shown ? lines : shown;
}

const lineEnd = "\v";

function textOf(cell: Element | undefined): string {
  if (!cell) return "";
  for (const line of cell.querySelectorAll("br, p, div, li")) line.append(lineEnd);
  return cell.textContent
    .replace(/[^\S\v]+/g, " ")
    .replace(/\s*\v\s*/g, "\n")
    .trim();
}

/** By row and column. Merged cells stand where they begin. */
function cellElements({ rows }: HTMLTableElement): Element[][] {
  const nextRows: number[] = []; // for each column, the first row that no cell from above covers
  return [...rows].map(({ cells }, row) => {
    const places: Element[] = [];
    let column = 0;
    for (const cell of cells) {
      while (nextRows[column]! > row) column += 1;
      places[column] = cell;
      for (const end = column + cell.colSpan; column < end; column += 1)
        nextRows[column] = row + cell.rowSpan;
    }
    return places;
  });
}
