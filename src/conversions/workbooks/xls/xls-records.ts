// The records of an XLS workbook, and the stream of its compound file that holds them.

import {
  findEntry,
  type CompoundStorage,
  withStream,
} from "../../../core/office/compound/compound-file";
import { readCompound } from "../../../core/office/compound/read-compound";
import { writeCompound } from "../../../core/office/compound/write-compound";
import { binaryNumbers } from "../binary/binary-numbers";

export const { uint16: xlsU16, uint32: xlsU32, double: xlsDouble } = binaryNumbers("XLS");

/** Those that we read, write or refuse. */
export const xlsRecordIds = {
  formula: 6,
  endOfStream: 10,
  sheetTable: 23,
  name: 24,
  outsideName: 35,
  password: 47,
  continued: 60,
  template: 96,
  worksheet: 133,
  country: 140,
  severalRk: 189,
  macros: 211,
  rowBlock: 215,
  mergedCells: 229,
  texts: 252,
  sharedText: 253,
  textIndex: 255,
  book: 430,
  recalculation: 449,
  macroState: 450,
  number: 515,
  text: 516,
  textResult: 519,
  rowIndex: 523,
  arrayFormula: 545,
  rk: 638,
  sharedFormula: 1212,
  start: 2057,
  nameComment: 2196,
} as const;

/** What the first record of a stream says about it. */
export const streamTypes = { globals: 0x0005, worksheet: 0x0010 } as const;
export const currentVersion = 0x0600; // since Excel 97

export type XlsRecord = {
  id: number;
  payload: Buffer;
  start: number; // in the stream
  end: number;
  raw: Buffer; // the whole record
};

export const longestPayload = 8_224;
const mostBytes = 32 * 1024 * 1024;
export const mostRecords = 150_000; // in a file that we write; nearly all are cells

export function xlsRecord(id: number, payload: Uint8Array): Buffer {
  if (!(payload instanceof Uint8Array) || payload.length > longestPayload)
    throw new Error("XLS record exceeds its supported size.");
  return Buffer.concat([xlsU16(id), xlsU16(payload.length), payload]);
}

/**
 * The records in their order. What is damaged fails when the walk gets there, and so does
 * more than we write, unless it is `unlimited`.
 */
export function* xlsRecords(stream: Uint8Array, { unlimited = false } = {}): Generator<XlsRecord> {
  if (stream.length > mostBytes) throw new Error("XLS workbook stream exceeds its size limit.");
  const bytes = Buffer.from(stream);
  let start = 0;
  for (let count = 1; start < bytes.length; count++) {
    if ((count > mostRecords && !unlimited) || bytes.length - start < 4)
      throw new Error("Invalid XLS record framing.");
    const length = bytes.readUInt16LE(start + 2);
    const end = start + 4 + length;
    if (length > longestPayload || end > bytes.length)
      throw new Error("Truncated or oversized XLS record.");
    yield {
      id: bytes.readUInt16LE(start),
      payload: bytes.subarray(start + 4, end),
      start,
      end,
      raw: bytes.subarray(start, end),
    };
    start = end;
  }
}

type XlsWorkbookStream = { file: CompoundStorage; name: string; bytes: Uint8Array };

export function xlsWorkbookStream(bytes: Uint8Array): XlsWorkbookStream {
  const file = readCompound(bytes);
  const entry = findEntry(file, "Workbook") ?? findEntry(file, "Book");
  if (entry?.type !== "stream") throw new Error("XLS workbook stream is missing.");
  return { file, name: entry.name, bytes: entry.read() };
}

/** The same file with other records. */
export function withWorkbookStream({ file, name }: XlsWorkbookStream, bytes: Uint8Array) {
  return writeCompound(withStream(file, [name], bytes));
}

export function startsStream(
  { id, payload }: XlsRecord,
  type: (typeof streamTypes)[keyof typeof streamTypes],
): boolean {
  return id === xlsRecordIds.start && payload.length >= 4 && payload.readUInt16LE(2) === type;
}
