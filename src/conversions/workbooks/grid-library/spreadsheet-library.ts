// The only file that knows the spreadsheet library. It moves cells between files and our own
// record; everything else of a format is told in that format's folder.
//
// What the library does with hostile files, in time and in memory, is up to whoever calls it.

import {
  read,
  set_cptable,
  SSF,
  write,
  type BookType,
  type CellObject,
  type ParsingOptions,
  type WorkBook,
  type WorkSheet,
} from "@e965/xlsx";
import type { CP$Module } from "@e965/xlsx/dist/cpexcel";
import { cellName, parseCellRef } from "../../../formula/cell-address";
import { areaText } from "../../../formula/cell-area";
import {
  worksheetErrorCode,
  worksheetErrorText,
} from "../../../formula/values/worksheet-error-codes";
import { addCell, emptySheet } from "../cells/add-cell";
import { usedRange } from "../cells/used-range";
import { bareWorkbook, failLocked } from "./bare-workbook";
import type { GridCell, GridSheet, GridValue, GridWorkbook } from "../grid-workbook";
import { checkSheetCount } from "../sheet-count";

let codePages: CP$Module | undefined;

/**
 * Texts of dBASE files, and of XLS files from before 1997, need these tables. They take a
 * quarter of a second to load, so whoever reads such a file does it first.
 */
export async function loadCodePages(): Promise<void> {
  if (codePages) return;
  const tables: unknown = await import("@e965/xlsx/dist/cpexcel.full.mjs");
  codePages = tables as CP$Module; // its types describe the older module
  set_cptable(codePages);
}

/** Of old DOS, Windows and Macintosh texts, by number. Nothing in them is refused. */
export function decodeCodePage(codePage: number, bytes: Uint8Array): string {
  if (!codePages) throw new Error("The code pages are not loaded.");
  const { decode, hascp } = codePages.utils;
  return decode(hascp(codePage) ? codePage : 1252, bytes);
}

/** The formats that the library writes for us. Reading, it finds out by itself. */
type GridFileFormat = "xls" | "xlsb";

// --- Reading ------------------------------------------------------------------

/** In packages, a formula without a result is a blank cell, too. Elsewhere nobody needs these. */
const readingOptions = (cellFormula: boolean, isPackage: boolean): ParsingOptions => ({
  type: "buffer",
  dense: true, // a twentieth of the time for XLSB
  cellFormula,
  cellNF: true,
  cellText: false,
  cellHTML: false,
  cellStyles: true, // for column widths; it also asks for all blank cells
  get sheetStubs() {
    return isPackage;
  },
  set sheetStubs(_) {},
});

/** Reads all cells of a workbook. Formulas and names are as good as the library has them. */
export function readGrid(bytes: Uint8Array): GridWorkbook {
  const { book, hasFormulas } = openBook(bytes);
  const names = book.SheetNames;
  checkSheetCount(names.length);
  return {
    sheets: names.map((name) => gridSheet(name, book.Sheets[name])),
    date1904: book.Workbook?.WBProps?.date1904 === true,
    names: (book.Workbook?.Names ?? []).map((name) => ({ ...name })),
    ...(!hasFormulas && { lacksFormulas: true }),
  };
}

/**
 * A formula that the library doesn't understand ends the reading, or takes its whole worksheet
 * away without a word. Then the values are read alone.
 */
function openBook(bytes: Uint8Array): { book: WorkBook; hasFormulas: boolean } {
  const content = bareWorkbook(bytes);
  const isPackage = content[0] === 0x50 && content[1] === 0x4b;
  let cause: unknown;
  for (const hasFormulas of [true, false])
    try {
      const book = read(Buffer.from(content), readingOptions(hasFormulas, isPackage));
      if (book.SheetNames.every((name) => book.Sheets[name])) return { book, hasFormulas };
    } catch (error) {
      if (/password|encrypt/i.test((error as Error)?.message)) failLocked();
      cause = error;
    }
  throw new Error("This workbook is damaged. The original file is unchanged.", { cause });
}

function gridSheet(name: string, stored: WorkSheet | undefined): GridSheet {
  const sheet = emptySheet(name);
  stored?.["!data"]?.forEach((row, rowIndex) =>
    row?.forEach((cell, column) => {
      if (cell && (cell.t !== "z" || cell.f))
        addCell(sheet, rowIndex, column, gridCell(cell, name, rowIndex, column));
    }),
  );
  stored?.["!cols"]?.forEach((column, index) => {
    if (column?.width) sheet.columnWidths.set(index, column.width);
  });
  for (const { s, e } of stored?.["!merges"] ?? [])
    sheet.merges.push({ start: { row: s.r, col: s.c }, end: { row: e.r, col: e.c } });
  return sheet;
}

function gridCell(cell: CellObject, sheet: string, row: number, column: number): GridCell {
  const content: GridCell = gridValue(cell, () => `${sheet}!${cellName(row, column)}`);
  const formula = writtenFormula(cell);
  if (formula) content.formula = formula;
  if (cell.F) content.inArray = true;
  if (cell.z && cell.z !== "General") content.formatCode = String(cell.z);
  return content;
}

/** The library gives the formula =FALSE as the value itself, or in small letters. */
function writtenFormula({ f }: CellObject): string {
  const formula = String(f ?? "");
  return /^(?:true|false)$/.test(formula) ? formula.toUpperCase() : formula;
}

function gridValue({ t, v }: CellObject, place: () => string): GridValue {
  switch (t) {
    case "z":
      return { type: "blank" };
    case "n":
      return { type: "number", value: v as number };
    case "b":
      return { type: "boolean", value: v === true };
    case "s":
      return { type: "text", value: String(v ?? "") };
    case "e": {
      const value = worksheetErrorText(2000 + Number(v));
      if (value) return { type: "error", value };
      throw new Error(
        `Unsupported worksheet error kind in ${place()}. The source file is unchanged.`,
      );
    }
    default:
      throw new Error(`Unsupported cell type in ${place()}.`);
  }
}

// --- Writing ------------------------------------------------------------------

const formatIds = { ...SSF.get_table() }; // before any workbook has added its own
const mostFormats = 330; // the library shows every further one as General

/** Writes all cells, and no names. */
export function writeGrid(book: GridWorkbook, format: GridFileFormat): Uint8Array {
  checkFormats(book);
  const library: WorkBook = {
    SheetNames: book.sheets.map(({ name }) => name),
    Sheets: Object.fromEntries(book.sheets.map((sheet) => [sheet.name, librarySheet(sheet)])),
    Workbook: { WBProps: { date1904: book.date1904 }, Names: [] },
  };
  const table = { SSF: { ...formatIds } }; // or the formats of all exports would fill one
  return withSmallBlocks(() =>
    write(Object.assign(library, table), {
      type: "buffer",
      bookType: format as BookType,
      compression: false, // packages are packed again when they are complete
    }),
  );
}

const blockForRecord = 16 * 1024 + 1; // bytes; no other block has this size
const enoughForHeader = 32;

/**
 * Behind each record of a binary workbook, the library asks for a large block to write a few
 * bytes into, and keeps it: 400 MB for 60,000 cells. Where a block is too small for what comes,
 * it asks for another one.
 */
function withSmallBlocks(run: () => Uint8Array): Uint8Array {
  const { alloc } = Buffer;
  Buffer.alloc = (size: number) => alloc(size === blockForRecord ? enoughForHeader : size);
  try {
    return run();
  } finally {
    Buffer.alloc = alloc;
  }
}

function checkFormats({ sheets }: GridWorkbook) {
  const codes = new Set<string>();
  for (const { cells } of sheets)
    for (const { formatCode } of cells.values()) if (formatCode) codes.add(formatCode);
  if (codes.size > mostFormats)
    throw new Error(
      "Converted copies hold up to 330 different number formats. Keep the XLSX original.",
    );
}

function librarySheet({ cells, merges }: GridSheet): WorkSheet {
  const used = usedRange(cells.keys());
  const rows: CellObject[][] = Array.from({ length: used.end.row + 1 }, () => []);
  // Merged cells are written with their first cell.
  for (const { start } of merges) if (rows[start.row]) rows[start.row]![start.col] = { t: "z" };
  for (const [address, cell] of cells) {
    const { row, col } = parseCellRef(address)!;
    rows[row]![col] = libraryCell(cell);
  }
  const ranges = merges.map(({ start, end }) => ({
    s: { r: start.row, c: start.col },
    e: { r: end.row, c: end.col },
  }));
  return { "!data": rows, "!ref": areaText(used), "!merges": ranges };
}

function libraryCell({ type, value, formula, formatCode, tokens }: GridCell): CellObject {
  const cell: CellObject & { bf?: Uint8Array } = { t: typeLetters[type] };
  if (type === "error") cell.v = worksheetErrorCode(value)! - 2000;
  else if (type !== "blank") cell.v = value;
  if (formula) cell.f = formula;
  if (formatCode) cell.z = formatCode;
  if (tokens) cell.bf = tokens;
  return cell;
}

const typeLetters = { number: "n", text: "s", boolean: "b", error: "e", blank: "z" } as const;
