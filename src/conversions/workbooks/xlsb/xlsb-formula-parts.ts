// Finishes the XLSB file that the spreadsheet library writes: formulas that calculate, numbers
// at full precision and defined names. The library's file must look as expected, or the export
// is refused.

import type { OfficeFiles } from "../../../core/office/office-files";
import { cellName } from "../../../formula/cell-address";
import { worksheetErrorCode } from "../../../formula/values/worksheet-error-codes";
import type { WorkbookModel, WorksheetModel } from "../../../workbook/model/workbook-model";
import { cellPlace, namePlace, saysPlace } from "../cells/refusal-place";
import type { WorkbookCopy, WriteGrid } from "../grid-format";
import type { GridSheet, GridValue } from "../grid-workbook";
import { readWorkbookPackage, writeWorkbookPackage } from "../workbook-package";
import { xlsbCells } from "./xlsb-cells";
import { firstSheetEntry, XlsbFormulaCompiler } from "./xlsb-formula-tokens";
import {
  nullString,
  uint16,
  uint32,
  xlsbDouble,
  xlsbParsedFormula,
  xlsbRecord,
  xlsbRecordIds as ids,
  xlsbRecords,
  xlsbWideString,
} from "./xlsb-records";
import { omitUnusedXlsbMetadata } from "./xlsb-unused-metadata";

const workbookPart = "xl/workbook.bin";
const wholeBook = 0xffffffff; // the scope of names that every worksheet sees
const longestName = 255;

export function writeXlsb({ model, book }: WorkbookCopy, writeGrid: WriteGrid): Uint8Array {
  const parts = readWorkbookPackage(writeGrid(book));
  const compiler = new XlsbFormulaCompiler(model);
  const names = book.names.map(({ Name, Ref, Sheet, Hidden, Comment, Deleted }, index) => {
    const { sheet } = model.namedRanges![index]!;
    const formula = Deleted
      ? emptyFormula
      : saysPlace(
          () => namePlace(Name),
          () => compiler.compile(String(Ref), { sheet, nameDefinition: true }),
        );
    return nameRecord(Name, formula, { scope: Sheet, hidden: Hidden, comment: Comment });
  });
  model.sheets.forEach((sheet, index) => {
    const name = `xl/worksheets/sheet${index + 1}.bin`;
    const part = parts.get(name);
    if (!part) throw new Error("XLSB worksheet part is missing.");
    parts.set(name, finishedWorksheet(part, sheet, book.sheets[index]!, compiler));
  });
  for (const name of compiler.futureNames)
    names.push(nameRecord(name, unknownName, { future: true }));
  finishWorkbookPart(parts, model, names, compiler.sameSheetUsed);
  return writeWorkbookPackage(omitUnusedXlsbMetadata(parts));
}

// --- Names --------------------------------------------------------------------

const emptyFormula = Buffer.alloc(8);
const unknownName = xlsbParsedFormula(Buffer.of(0x1c, 0x1d)); // #NAME?
const futureFunction = 0x2000b; // hidden, and no macro of this workbook

type NameOptions = {
  scope?: number | undefined;
  future?: boolean;
  hidden?: boolean | undefined;
  comment?: string | undefined;
};

function nameRecord(
  name: string,
  formula: Uint8Array,
  { scope = wholeBook, future = false, hidden = false, comment }: NameOptions = {},
): Buffer {
  const maximum = longestName;
  return xlsbRecord(
    ids.name,
    Buffer.concat([
      uint32(future ? futureFunction : hidden ? 1 : 0),
      Buffer.of(0), // no keyboard shortcut
      uint32(scope),
      xlsbWideString(name, { maximum }),
      formula,
      comment === undefined ? nullString : xlsbWideString(comment, { maximum }),
      ...(future ? Array<Buffer>(4).fill(nullString) : []),
    ]),
  );
}

// --- Cells --------------------------------------------------------------------

function finishedWorksheet(
  part: Uint8Array,
  { name, cells }: WorksheetModel,
  { cells: results }: GridSheet,
  compiler: XlsbFormulaCompiler,
): Buffer {
  const formulas = new Map<string, Buffer>();
  const numbers = new Set<string>();
  for (const address in cells) {
    const { formula } = cells[address]!;
    if (formula) {
      const compiled = saysPlace(
        () => cellPlace(name, address),
        () => compiler.compile(formula, { sheet: name, cell: address }),
      );
      formulas.set(address, compiled);
    } else if (results.get(address)?.type === "number") numbers.add(address);
  }
  const records: Uint8Array[] = [];
  for (const { record, cell } of xlsbCells(part)) {
    const address = cell && cellName(cell.row, cell.col);
    const result = results.get(address!);
    const formula = formulas.get(address!);
    if (!cell) {
      records.push(record.raw);
    } else if (formula) {
      if (!result) throw new Error("XLSB formula cache is missing.");
      records.push(formulaRecord(cell.header, result, formula));
      formulas.delete(address!);
    } else if (result?.type === "number") {
      if (!numberRecords.has(record.id) || !numbers.delete(address!))
        throw new Error("Unexpected or duplicate generated XLSB numeric cell.");
      const payload = Buffer.concat([cell.header, xlsbDouble(result.value)]);
      records.push(xlsbRecord(ids.number, payload));
    } else {
      records.push(record.raw);
    }
  }
  if (formulas.size > 0 || numbers.size > 0)
    throw new Error("XLSB formula or numeric cells were omitted by the base writer.");
  return Buffer.concat(records);
}

const numberRecords: ReadonlySet<number> = new Set([
  ids.rk,
  ids.number,
  ids.shortRk,
  ids.shortNumber,
]);

/** `formula` is compiled, `header` the cell's column and style. */
export function formulaRecord(header: Uint8Array, result: GridValue, formula: Uint8Array): Buffer {
  const [id, value] = cachedResult(result);
  return xlsbRecord(id, Buffer.concat([header, value, uint16(0), formula]));
}

function cachedResult({ type, value }: GridValue): [id: number, value: Buffer] {
  switch (type) {
    case "number":
      return [ids.numberResult, xlsbDouble(value)];
    case "boolean":
      return [ids.booleanResult, Buffer.of(value ? 1 : 0)];
    case "text":
      return [ids.textResult, xlsbWideString(value)];
    case "error": {
      const code = worksheetErrorCode(value);
      if (code === undefined) throw new Error("Unsupported XLSB formula error cache.");
      return [ids.errorResult, Buffer.of(code - 2000)];
    }
    case "blank":
      throw new Error("Unsupported XLSB formula result. Keep the XLSX original.");
  }
}

// --- The workbook ---------------------------------------------------------------

function finishWorkbookPart(
  parts: OfficeFiles,
  { sheets }: WorkbookModel,
  names: readonly Buffer[],
  sameSheetUsed: boolean,
): void {
  const records: Uint8Array[] = [];
  let hasSheetTable = false;
  let hasEnd = false;
  for (const { id, payload, raw } of xlsbRecords(parts.get(workbookPart)!)) {
    switch (id) {
      case ids.name:
        throw new Error("Unexpected preexisting XLSB name records.");
      case ids.thisBook:
        records.push(raw);
        if (sameSheetUsed) records.push(xlsbRecord(ids.sameSheet, Buffer.alloc(0)));
        break;
      case ids.sheetTable:
        checkSheetTable(payload, sheets.length);
        hasSheetTable = true;
        records.push(sameSheetUsed ? withSameSheet(payload) : raw);
        break;
      case ids.endOfBook:
        if (hasEnd || !hasSheetTable) throw new Error("Invalid XLSB workbook structure.");
        hasEnd = true;
        records.push(...names, raw);
        break;
      default:
        records.push(raw);
    }
  }
  if (!hasEnd) throw new Error("XLSB workbook end record is missing.");
  parts.set(workbookPart, Buffer.concat(records));
}

const entrySize = 12;
const wholeLink = -2; // in place of worksheets

/** Two entries for the workbook itself, then one for each worksheet: formulas count on it. */
function checkSheetTable(payload: Buffer, sheets: number) {
  const count = sheets + firstSheetEntry;
  if (payload.length !== 4 + entrySize * count || payload.readUInt32LE(0) !== count)
    throw new Error("Unexpected XLSB worksheet reference table.");
  for (let entry = 0; entry < count; entry++) {
    const at = 4 + entrySize * entry;
    const sheet = entry - firstSheetEntry;
    const isExpected =
      payload.readUInt32LE(at) === 0 &&
      payload.readInt32LE(at + 4) === sheet &&
      payload.readInt32LE(at + 8) === sheet;
    if (!isExpected) throw new Error("Unexpected XLSB worksheet reference.");
  }
}

function withSameSheet(payload: Buffer): Buffer {
  const entry = Buffer.alloc(entrySize);
  entry.writeUInt32LE(1, 0);
  entry.writeInt32LE(wholeLink, 4);
  entry.writeInt32LE(wholeLink, 8);
  const count = uint32(payload.readUInt32LE(0) + 1);
  return xlsbRecord(ids.sheetTable, Buffer.concat([count, payload.subarray(4), entry]));
}
