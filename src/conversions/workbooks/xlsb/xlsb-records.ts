// The records that the parts of an XLSB package are made of, and the values inside them.

import { binaryNumbers } from "../binary/binary-numbers";

export const { uint16, uint32, double: xlsbDouble } = binaryNumbers("XLSB");

/** Those that we read or write. */
export const xlsbRecordIds = {
  row: 0,
  rk: 2,
  number: 5,
  textResult: 8,
  numberResult: 9,
  booleanResult: 10,
  errorResult: 11,
  firstShortCell: 12, // without a column: it lies right of the cell before
  shortRk: 13,
  shortNumber: 16,
  lastShortCell: 18,
  name: 39,
  cellMetadata: 49,
  valueMetadata: 50,
  endOfBook: 132,
  beginCells: 145,
  endCells: 146,
  worksheet: 156,
  otherBook: 355,
  thisBook: 357,
  sameSheet: 358,
  otherSource: 359,
  sheetTable: 362,
  sharedFormula: 427,
} as const;

export class XlsbRecord {
  readonly id: number;
  readonly payload: Buffer;
  readonly #part: Buffer;
  readonly #start: number;
  readonly #end: number;

  constructor(id: number, part: Buffer, start: number, payloadStart: number, end: number) {
    this.id = id;
    this.payload = part.subarray(payloadStart, end);
    this.#part = part;
    this.#start = start;
    this.#end = end;
  }

  /** The whole record. */
  get raw(): Buffer {
    return this.#part.subarray(this.#start, this.#end);
  }
}

const mostBytes = 32 * 1024 * 1024;
const mostRecords = 100_000;
const longestPayload = 2 ** 28 - 1;
const longestText = 32_767;
const longestFormula = 16_384;

export function xlsbRecord(id: number, payload: Uint8Array): Buffer {
  const isValid = Number.isInteger(id) && id >= 0 && id <= 0x3fff && payload instanceof Uint8Array;
  if (!isValid || payload.length > longestPayload) throw new Error("Invalid XLSB record.");
  const header = id < 0x80 ? [id] : [(id & 0x7f) | 0x80, id >> 7];
  let size = payload.length;
  for (; size > 0x7f; size >>= 7) header.push((size & 0x7f) | 0x80);
  header.push(size);
  return Buffer.concat([Buffer.from(header), payload]);
}

/**
 * The records in their order. What is damaged fails when the walk gets there, and so does
 * more than we write, unless it is `unlimited`.
 */
export function* xlsbRecords(part: Uint8Array, { unlimited = false } = {}): Generator<XlsbRecord> {
  if (part.length > mostBytes) throw new Error("XLSB part exceeds its size limit.");
  const bytes = Buffer.from(part);
  let at = 0;
  for (let count = 1; at < bytes.length; count++) {
    if (count > mostRecords && !unlimited) throw new Error("Too many XLSB records.");
    const start = at;
    let id = bytes[at++]!;
    if (id & 0x80) {
      const second = bytes[at++];
      if (second === undefined || second & 0x80) throw new Error("Invalid XLSB record identifier.");
      id = (id & 0x7f) | (second << 7);
    }
    let size = 0;
    for (let shift = 0, more = true; more; shift += 7) {
      const byte = bytes[at++];
      if (byte === undefined || shift > 21) throw new Error("Invalid XLSB record length.");
      size |= (byte & 0x7f) << shift;
      more = byte > 0x7f;
    }
    if (size > bytes.length - at) throw new Error("Truncated XLSB record.");
    yield new XlsbRecord(id, bytes, start, at, at + size);
    at += size;
  }
}

export function xlsbWideString(value: string, { maximum = longestText } = {}): Buffer {
  if (typeof value !== "string" || value.length > maximum)
    throw new Error("XLSB text exceeds its supported length.");
  return Buffer.concat([uint32(value.length), Buffer.from(value, "utf16le")]);
}

/** In place of a text that isn't there. */
export const nullString = uint32(0xffffffff);

export function xlsbParsedFormula(tokens: Uint8Array): Buffer {
  const isValid = tokens instanceof Uint8Array && tokens.length > 0;
  if (!isValid || tokens.length > longestFormula)
    throw new Error("XLSB formula token stream exceeds its supported size.");
  return Buffer.concat([uint32(tokens.length), tokens, uint32(0)]);
}
