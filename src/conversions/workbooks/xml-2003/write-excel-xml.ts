// Writes Excel 2003 XML: values, live formulas, number formats, merged cells and names.

import { escapeAttribute, escapeText } from "../../../core/office/xml/write-xml";
import { rewriteFormula } from "../../../formula/formula-scanner";
import { a1ToR1c1 } from "../../../formula/rewriting/r1c1";
import { tableReferenceAddress } from "../../../formula/rewriting/table-address";
import { workbookTables, type Table } from "../../../formula/table-references";
import { sheetRows, type PlacedCell, type SheetRow } from "../cells/sheet-rows";
import type { WorkbookCopy } from "../grid-format";
import type { ConvertedNameRecord, GridCell, GridSheet } from "../grid-workbook";
import { failOverName, writtenName } from "../names/relative-names";
import { excel, ss } from "./excel-xml";

export function writeExcelXml({ model, book }: WorkbookCopy): Uint8Array {
  const tables = workbookTables(model.sheets);
  const styles = new Map<string, string>(); // by number format code
  const worksheets = book.sheets.map((sheet, index) => {
    const names = writtenNames(book.names.filter(({ Sheet }) => Sheet === index));
    const rows = writtenRows(sheet, tables, styles);
    return `<Worksheet ss:Name="${escapeAttribute(sheet.name)}">${names}<Table>${rows}</Table></Worksheet>`;
  });
  const workbook = book.date1904
    ? `<ExcelWorkbook xmlns="${excel}"><Date1904/></ExcelWorkbook>`
    : "";
  const formats = [...styles].map(
    ([code, id]) =>
      `<Style ss:ID="${id}"><NumberFormat ss:Format="${escapeAttribute(code)}"/></Style>`,
  );
  return Buffer.from(
    '<?xml version="1.0" encoding="UTF-8"?><?mso-application progid="Excel.Sheet"?>' +
      `<Workbook xmlns="${ss}" xmlns:ss="${ss}">${workbook}` +
      `<Styles><Style ss:ID="Default" ss:Name="Normal"/>${formats.join("")}</Styles>` +
      `${writtenNames(book.names.filter(({ Sheet }) => Sheet === undefined))}` +
      `${worksheets.join("")}</Workbook>`,
  );
}

function writtenNames(records: readonly ConvertedNameRecord[]): string {
  if (records.length === 0) return "";
  const names = records.map(({ Name, Ref, Hidden, Comment }) => {
    if (Comment !== undefined) failOverName("comments");
    const { formula, from } = writtenName(`=${Ref}`);
    const refersTo = escapeAttribute(a1ToR1c1(formula, from.row, from.col));
    const hidden = Hidden ? ' ss:Hidden="1"' : "";
    return `<NamedRange ss:Name="${escapeAttribute(Name)}" ss:RefersTo="${refersTo}"${hidden}/>`;
  });
  return `<Names>${names.join("")}</Names>`;
}

// --- Cells ----------------------------------------------------------------------

type Place = { sheet: string; tables: Table[]; styles: Map<string, string> };

function writtenRows(sheet: GridSheet, tables: Table[], styles: Map<string, string>): string {
  const place = { sheet: sheet.name, tables, styles };
  let next = 0;
  return sheetRows(sheet)
    .map((row) => {
      const index = row.row === next ? "" : ` ss:Index="${row.row + 1}"`;
      next = row.row + 1;
      return `<Row${index}>${writtenCells(row, place)}</Row>`;
    })
    .join("");
}

/**
 * The format has no place for what a merged cell covers. Where there is something, the cells
 * stand side by side instead.
 */
function writtenCells({ row, cells, merges }: SheetRow, place: Place): string {
  let text = "";
  let next = 0;
  let at = 0;
  const add = (placed: PlacedCell, across = 0) => {
    const index = placed.col === next ? "" : ` ss:Index="${placed.col + 1}"`;
    const span = across > 0 ? ` ss:MergeAcross="${across}"` : "";
    text += `<Cell${index}${span}${writtenCell(placed, row, place)}`;
    next = placed.col + across + 1;
  };
  const addUntil = (end: number) => {
    while (at < cells.length && cells[at]!.col < end) add(cells[at++]!);
  };
  for (const { start, end } of merges) {
    addUntil(start.col);
    const first = cells[at]?.col === start.col ? cells[at++] : undefined;
    let covered = at;
    while (cells[covered] && cells[covered]!.col <= end.col && isBlank(cells[covered]!)) covered++;
    const hidesNothing = !(cells[covered] && cells[covered]!.col <= end.col);
    if (hidesNothing) at = covered;
    if (first || hidesNothing)
      add(
        first ?? { address: "", col: start.col, cell: { type: "blank" } },
        hidesNothing ? end.col - start.col : 0,
      );
  }
  addUntil(Infinity);
  return text;
}

function isBlank({ cell }: PlacedCell): boolean {
  return cell.type === "blank" && !cell.formula;
}

/** From the attributes of a cell to its end. */
function writtenCell(
  { address, col, cell }: PlacedCell,
  row: number,
  { sheet, tables, styles }: Place,
): string {
  const { formula, formatCode } = cell;
  let text = "";
  if (formatCode) {
    if (!styles.has(formatCode)) styles.set(formatCode, `s${styles.size + 21}`);
    text += ` ss:StyleID="${styles.get(formatCode)}"`;
  }
  if (formula) {
    const withAddresses = rewriteFormula(formula, {
      table: (found) => tableReferenceAddress(tables, { sheet, cell: address }, found).address,
    });
    text += ` ss:Formula="${escapeAttribute(a1ToR1c1(`=${withAddresses}`, row, col))}"`;
  }
  return text + writtenValue(cell);
}

function writtenValue({ type, value }: GridCell): string {
  const data = (kind: string, text: string | number) =>
    `><Data ss:Type="${kind}">${text}</Data></Cell>`;
  switch (type) {
    case "blank":
      return "/>";
    case "number":
      return data("Number", value);
    case "boolean":
      return data("Boolean", value ? 1 : 0);
    case "error":
      return data("Error", value);
    case "text":
      // A line feed between tags may become a blank.
      return data("String", escapeText(value).replaceAll("\n", "&#10;"));
  }
}
