// Writes OpenDocument spreadsheets: values, live formulas, number formats, merged cells and names.

import { escapeAttribute, escapeText } from "../../../core/office/xml/write-xml";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { cellPlace, saysPlace } from "../cells/refusal-place";
import { sheetRows, type PlacedCell, type SheetRow } from "../cells/sheet-rows";
import type { WorkbookCopy } from "../grid-format";
import type { GridCell, GridSheet } from "../grid-workbook";
import { writeWorkbookPackage } from "../workbook-package";
import { dataStyle } from "./data-styles/write-data-style";
import { writtenNames } from "./ods-names";
import { ods } from "./open-document";
import { writeOpenFormula } from "./open-formula/write-open-formula";

const mediaType = "application/vnd.oasis.opendocument.spreadsheet";

export function writeOds(copy: WorkbookCopy): Uint8Array {
  return writeWorkbookPackage(
    new Map<string, Uint8Array | [Uint8Array, { level: number }]>([
      ["mimetype", [Buffer.from(mediaType), { level: 0 }]], // so that any program knows the file
      ["content.xml", content(copy)],
      ["styles.xml", document("styles", "<office:styles/>")],
      ["META-INF/manifest.xml", manifest()],
    ]),
  );
}

const namespaces = {
  office: ods.office,
  table: ods.table,
  text: ods.text,
  style: ods.style,
  number: ods.number,
  fo: ods.look,
  calcext: ods.calculator,
  of: "urn:oasis:names:tc:opendocument:xmlns:of:1.2",
};

function document(kind: "content" | "styles", inside: string): Buffer {
  const declared = Object.entries(namespaces).map(([prefix, name]) => ` xmlns:${prefix}="${name}"`);
  return Buffer.from(
    `<?xml version="1.0" encoding="UTF-8"?>` +
      `<office:document-${kind}${declared.join("")} office:version="1.2">${inside}</office:document-${kind}>`,
  );
}

function manifest(): Buffer {
  const entry = (path: string, type: string) =>
    `<manifest:file-entry manifest:full-path="${path}" manifest:media-type="${type}"/>`;
  return Buffer.from(
    `<?xml version="1.0" encoding="UTF-8"?>` +
      `<manifest:manifest xmlns:manifest="urn:oasis:names:tc:opendocument:xmlns:manifest:1.0" manifest:version="1.2">` +
      `${entry("/", mediaType)}${entry("content.xml", "text/xml")}${entry("styles.xml", "text/xml")}` +
      `</manifest:manifest>`,
  );
}

function content({ model, book }: WorkbookCopy): Buffer {
  const styles = new Map<string, string>(); // cell styles by number format code
  const tables = book.sheets.map((sheet, index) => {
    const rows = new TableWriter(sheet, model, styles).rows();
    const names = writtenNames(book.names, model, index);
    return `<table:table table:name="${escapeAttribute(sheet.name)}">${rows}${names}</table:table>`;
  });
  const written = [...styles].map(
    ([code, name]) =>
      dataStyle(`N${name}`, code) +
      `<style:style style:name="${name}" style:family="table-cell" style:data-style-name="N${name}"/>`,
  );
  return document(
    "content",
    `<office:automatic-styles>${truthStyle}${written.join("")}</office:automatic-styles>` +
      `<office:body><office:spreadsheet>${calculationSettings(book.date1904)}${tables.join("")}` +
      `${writtenNames(book.names, model)}</office:spreadsheet></office:body>`,
  );
}

/** Without it, some programs show TRUE as 1. */
const truthStyle =
  '<number:boolean-style style:name="Ntruth"><number:boolean/></number:boolean-style>' +
  '<style:style style:name="truth" style:family="table-cell" style:data-style-name="Ntruth"/>';

/** Criteria and lookups match there as they do here. */
function calculationSettings(date1904: boolean): string {
  const firstDay = date1904 ? '<table:null-date table:date-value="1904-01-01"/>' : "";
  return (
    '<table:calculation-settings table:use-wildcards="true" table:use-regular-expressions="false"' +
    ' table:search-criteria-must-apply-to-whole-cell="true" table:case-sensitive="false">' +
    `${firstDay}</table:calculation-settings>`
  );
}

// --- Cells ----------------------------------------------------------------------

class TableWriter {
  readonly #sheet: GridSheet;
  readonly #model: WorkbookModel;
  readonly #styles: Map<string, string>;

  constructor(sheet: GridSheet, model: WorkbookModel, styles: Map<string, string>) {
    this.#sheet = sheet;
    this.#model = model;
    this.#styles = styles;
  }

  rows(): string {
    let text = "";
    let next = 0;
    for (const row of sheetRows(this.#sheet)) {
      text += `${emptyRows(row.row - next)}<table:table-row>${this.#row(row)}</table:table-row>`;
      next = row.row + 1;
    }
    return text || emptyRows(1);
  }

  /** Cells under a merged one keep what they hold. */
  #row({ cells, merges }: SheetRow): string {
    let text = "";
    let next = 0;
    let at = 0;
    const until = (end: number, kind: string) => {
      for (; at < cells.length && cells[at]!.col < end; at++) {
        text += emptyCells(cells[at]!.col - next, kind) + this.#cell(cells[at]!, kind);
        next = cells[at]!.col + 1;
      }
    };
    for (const { start, end } of merges) {
      until(start.col, "table-cell");
      text += emptyCells(start.col - next, "table-cell");
      const span = ` table:number-columns-spanned="${end.col - start.col + 1}" table:number-rows-spanned="1"`;
      const first = cells[at]?.col === start.col ? cells[at++] : undefined;
      text += first ? this.#cell(first, "table-cell", span) : `<table:table-cell${span}/>`;
      next = start.col + 1;
      until(end.col + 1, "covered-table-cell");
      text += emptyCells(end.col + 1 - next, "covered-table-cell");
      next = end.col + 1;
    }
    until(Infinity, "table-cell");
    return text;
  }

  #cell({ address, cell }: PlacedCell, kind: string, span = ""): string {
    const name = this.#style(cell);
    const style = name ? ` table:style-name="${name}"` : "";
    const formula = this.#formula(address, cell);
    const written = formula ? ` table:formula="${escapeAttribute(formula)}"` : "";
    const { attributes, text } = valueParts(cell);
    const start = `<table:${kind}${style}${span}${written}${attributes}`;
    return text ? `${start}>${text}</table:${kind}>` : `${start}/>`;
  }

  #style({ type, formula, formatCode: code = "General" }: GridCell): string | undefined {
    if (code === "General") return type === "boolean" && !formula ? "truth" : undefined;
    let name = this.#styles.get(code);
    if (!name) this.#styles.set(code, (name = `c${this.#styles.size + 1}`));
    return name;
  }

  #formula(address: string, { type, value, formula }: GridCell): string | undefined {
    // An empty text would be an empty cell.
    if (!formula) return type === "text" && value === "" ? 'of:=""' : undefined;
    if (isWorksheetError(formula)) return `of:=${formula}`;
    const sheet = this.#sheet.name;
    return saysPlace(
      () => cellPlace(sheet, address),
      () => writeOpenFormula(formula, { model: this.#model, sheet, cell: address }),
    );
  }
}

function emptyRows(count: number): string {
  if (count === 0) return "";
  return `<table:table-row${repeated("rows", count)}><table:table-cell/></table:table-row>`;
}

function emptyCells(count: number, kind: string): string {
  return count === 0 ? "" : `<table:${kind}${repeated("columns", count)}/>`;
}

function repeated(what: "rows" | "columns", count: number): string {
  return count > 1 ? ` table:number-${what}-repeated="${count}"` : "";
}

function valueParts({ type, value, formula }: GridCell): { attributes: string; text?: string } {
  switch (type) {
    case "blank":
      return { attributes: "" };
    case "number":
      return { attributes: ` office:value-type="float" office:value="${value}"` };
    case "boolean":
      return { attributes: ` office:value-type="boolean" office:boolean-value="${value}"` };
    case "error":
    case "text": {
      const isError = !!formula && isWorksheetError(value);
      const exact = isError || value === "" || /[\r\t]/.test(value);
      const string = exact ? ` office:string-value="${isError ? "" : escapeAttribute(value)}"` : "";
      const kind = isError ? ' calcext:value-type="error"' : "";
      return { attributes: ` office:value-type="string"${string}${kind}`, text: paragraphs(value) };
    }
  }
}

/** Several blanks, and those at an end, are elements: plain ones count only once. */
function paragraphs(text: string): string {
  if (text === "") return "";
  const inside = escapeText(text)
    .replace(/^ +| +$|(?<=\n) +| +(?=\n)| {2,}/g, ({ length }) => `<text:s text:c="${length}"/>`)
    .replaceAll("\t", "<text:tab/>")
    .replaceAll("\n", "</text:p><text:p>");
  return `<text:p>${inside}</text:p>`;
}
