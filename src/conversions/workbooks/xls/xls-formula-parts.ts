// Finishes the XLS file that the spreadsheet library writes: results of formulas, defined names,
// long texts and numbers at full precision. The library's file must look as expected, or the
// export is refused.

import { isWellFormed } from "../../../core/model/text/unicode";
import { cellName, type CellRectangle } from "../../../formula/cell-address";
import { worksheetErrorCode } from "../../../formula/values/worksheet-error-codes";
import type { WorkbookModel, WorksheetModel } from "../../../workbook/model/workbook-model";
import { cellPlace, saysPlace } from "../cells/refusal-place";
import type { WorkbookCopy, WriteGrid } from "../grid-format";
import type { GridCell, GridSheet, GridValue, GridWorkbook } from "../grid-workbook";
import { SharedTexts } from "./shared-texts";
import { XlsFormulaCompiler } from "./xls-formula-tokens";
import { definedNames, futureFunctions, referenceTables } from "./xls-names";
import {
  mostRecords,
  startsStream,
  streamTypes,
  withWorkbookStream,
  xlsDouble,
  xlsRecord,
  xlsRecordIds as ids,
  xlsRecords,
  xlsU16,
  xlsU32,
  xlsWorkbookStream,
  type XlsRecord,
} from "./xls-records";

const mostMerges = 1_026; // in one record
const lastRow = 65_535;
const lastColumn = 255;

export function writeXls({ model, book }: WorkbookCopy, writeGrid: WriteGrid): Uint8Array {
  const isOutside = ({ end }: CellRectangle) => end.row > lastRow || end.col > lastColumn;
  if (book.sheets.some(({ merges }) => merges.some(isOutside)))
    throw new Error("XLS supports at most 65,536 rows and 256 columns.");
  const globalRecords = prepareXlsFormulaBook(model, book);
  const bytes = writeGrid({ ...book, sheets: book.sheets.map(forLibrary) });
  return writeXlsFormulaParts(bytes, model, book, globalRecords);
}

/** Gives each formula cell its compiled formula. Returns the records that formulas rely on. */
function prepareXlsFormulaBook(model: WorkbookModel, book: GridWorkbook): Buffer[] {
  const compiler = new XlsFormulaCompiler(model);
  const names = definedNames(model, book.names, compiler);
  model.sheets.forEach(({ name, cells }, index) => {
    for (const address in cells) {
      const { formula } = cells[address]!;
      if (!formula) continue;
      const cell = book.sheets[index]!.cells.get(address);
      if (!cell) throw new Error("XLS formula cache is missing.");
      cell.tokens = saysPlace(
        () => cellPlace(name, address),
        () => compiler.compile(formula, { sheet: name, cell: address }),
      );
    }
  });
  return [...referenceTables(model, compiler), ...names, ...futureFunctions(compiler)];
}

/** Texts and results of formulas are written here: the library gets something short instead. */
function forLibrary(sheet: GridSheet): GridSheet {
  const cells = new Map<string, GridCell>();
  for (const [address, cell] of sheet.cells) {
    const { tokens, formatCode, type } = cell;
    if (!tokens && type !== "text") cells.set(address, cell);
    else
      cells.set(address, {
        ...(tokens ? { type: "number", value: 0, tokens } : { type: "text", value: "-" }),
        ...(formatCode && { formatCode }),
      });
  }
  return { ...sheet, cells, merges: sheet.merges.slice(0, mostMerges) };
}

function writeXlsFormulaParts(
  bytes: Uint8Array,
  model: WorkbookModel,
  book: GridWorkbook,
  globalRecords: readonly Buffer[],
): Uint8Array {
  const stream = xlsWorkbookStream(bytes);
  const records = [...xlsRecords(stream.bytes, { unlimited: true })];
  if (records.length > mostRecords)
    throw new Error("This workbook has too many cells for XLS. Save an XLSX copy to keep them.");
  const globals = records.slice(0, records.findIndex(({ id }) => id === ids.endOfStream) + 1);
  if (globals.length === 0) throw new Error("Generated XLS globals are missing.");
  const starts = worksheetStarts(globals, model);
  const texts = new SharedTexts();
  let next = globals.length;
  const worksheets = model.sheets.map((sheet, index) => {
    while (next < records.length && records[next]!.start < starts[index]!) next++;
    const first = next;
    const end = starts[index + 1] ?? Infinity;
    while (next < records.length && records[next]!.start < end) next++;
    return finishedWorksheet(records.slice(first, next), sheet, book.sheets[index]!, texts);
  });
  const finished = finishedGlobals(globals, globalRecords, texts);
  setWorksheetStarts(finished, worksheets);
  return withWorkbookStream(stream, Buffer.concat([finished, ...worksheets]));
}

// --- Globals --------------------------------------------------------------------

function worksheetStarts(globals: readonly XlsRecord[], { sheets }: WorkbookModel): number[] {
  const starts = globals.filter(({ id }) => id === ids.worksheet);
  if (starts.length !== sheets.length)
    throw new Error("Generated XLS worksheet table differs from the model.");
  if (globals.some(({ id }) => id === ids.name || id === ids.book || id === ids.sheetTable))
    throw new Error("Unexpected preexisting XLS formula metadata.");
  return starts.map(({ payload }) => payload.readUInt32LE(0));
}

function finishedGlobals(
  globals: readonly XlsRecord[],
  added: readonly Buffer[],
  texts: SharedTexts,
): Buffer {
  const countries = globals.filter(({ id }) => id === ids.country).length;
  if (countries > 1) throw new Error("Duplicate generated XLS country record.");
  if (countries === 0) throw new Error("Generated XLS global insertion point is missing.");
  const records = globals.flatMap(({ id, raw }) => {
    if (id === ids.country) return [raw, ...added, texts.records()];
    return id === ids.texts ? [] : raw;
  });
  return Buffer.concat(records);
}

/** Everything that was inserted has moved them. */
function setWorksheetStarts(globals: Buffer, worksheets: readonly Buffer[]) {
  let start = globals.length;
  let count = 0;
  for (const { id, start: at } of xlsRecords(globals)) {
    if (id !== ids.worksheet) continue;
    globals.writeUInt32LE(start, at + 4);
    start += worksheets[count++]?.length ?? 0;
  }
  if (count !== worksheets.length) throw new Error("Invalid rewritten XLS worksheet offsets.");
}

// --- Worksheets -----------------------------------------------------------------

const unexpected: ReadonlySet<number> = new Set([
  ids.rowIndex,
  ids.rowBlock,
  ids.sharedFormula,
  ids.arrayFormula,
  ids.rk,
  ids.severalRk,
]);

function finishedWorksheet(
  records: readonly XlsRecord[],
  { cells }: WorksheetModel,
  { cells: results, merges }: GridSheet,
  texts: SharedTexts,
): Buffer {
  if (!records[0] || !startsStream(records[0], streamTypes.worksheet))
    throw new Error("Invalid generated XLS worksheet start.");
  const formulas = new Set<string>();
  const numbers = new Set<string>();
  for (const address in cells) {
    if (cells[address]!.formula) formulas.add(address);
    else if (results.get(address)?.type === "number") numbers.add(address);
  }
  const written = records.flatMap((record) => {
    const { id, payload, raw } = record;
    if (unexpected.has(id))
      throw new Error("Unexpected generated XLS indexes, shared formulas or compressed numbers.");
    switch (id) {
      case ids.formula: {
        if (payload.length < 23) throw new Error("Invalid generated XLS formula header.");
        const address = cellAddress(payload);
        if (!formulas.delete(address)) throw new Error("Unexpected or duplicate XLS formula cell.");
        return cachedFormula(payload, results.get(address)!);
      }
      case ids.number: {
        if (payload.length !== 14) throw new Error("Invalid generated XLS numeric cell.");
        const address = cellAddress(payload);
        if (!numbers.delete(address)) throw new Error("Unexpected or duplicate XLS numeric cell.");
        const value = xlsDouble(results.get(address)!.value as number);
        return xlsRecord(ids.number, Buffer.concat([payload.subarray(0, 6), value]));
      }
      case ids.text: {
        const text = results.get(cellAddress(payload))?.value as string;
        const number = xlsU32(texts.add(text));
        return xlsRecord(ids.sharedText, Buffer.concat([payload.subarray(0, 6), number]));
      }
      case ids.mergedCells:
        return [raw, ...furtherMerges(merges)];
      default:
        return raw;
    }
  });
  if (formulas.size > 0 || numbers.size > 0)
    throw new Error("Generated XLS lost a formula or numeric cell.");
  return Buffer.concat(written);
}

function cellAddress(payload: Buffer): string {
  return cellName(payload.readUInt16LE(0), payload.readUInt16LE(2));
}

function furtherMerges(merges: GridSheet["merges"]): Buffer[] {
  const records: Buffer[] = [];
  for (let at = mostMerges; at < merges.length; at += mostMerges) {
    const some = merges.slice(at, at + mostMerges);
    const numbers = some.flatMap(({ start, end }) => [start.row, end.row, start.col, end.col]);
    records.push(xlsRecord(ids.mergedCells, Buffer.concat([some.length, ...numbers].map(xlsU16))));
  }
  return records;
}

// --- Results of formulas ----------------------------------------------------------

const longestResult = 4_000;

/** The library's record with this result, and the text when it is one. */
function cachedFormula(payload: Buffer, result: GridValue): Buffer[] {
  if (payload.length < 23 || payload.readUInt16LE(20) !== payload.length - 22)
    throw new Error("Invalid generated XLS formula.");
  const record = (value: Uint8Array) =>
    xlsRecord(
      ids.formula,
      Buffer.concat([payload.subarray(0, 6), value, Buffer.alloc(6), payload.subarray(20)]),
    );
  const special = (kind: number, value = 0) => record(Buffer.of(kind, 0, value, 0, 0, 0, 255, 255));
  switch (result.type) {
    case "number":
      return [record(xlsDouble(result.value))];
    case "boolean":
      return [special(1, result.value ? 1 : 0)];
    case "error": {
      const code = worksheetErrorCode(result.value);
      if (code === undefined) throw new Error("Unsupported XLS formula error cache.");
      return [special(2, code - 2000)];
    }
    case "text": {
      const { value } = result;
      if (value.length > longestResult || !isWellFormed(value))
        throw new Error("XLS formula result strings support up to 4,000 UTF-16 units.");
      if (value === "") return [special(3)];
      const text = Buffer.concat([
        xlsU16(value.length),
        Buffer.of(1),
        Buffer.from(value, "utf16le"),
      ]);
      return [special(0), xlsRecord(ids.textResult, text)];
    }
    case "blank":
      throw new Error("Unsupported XLS formula result cache.");
  }
}
