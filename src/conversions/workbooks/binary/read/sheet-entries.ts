// The table through which references reach worksheets. Its numbers are twice as wide in XLSB.

import type { BinaryFormat } from "../binary-numbers";
import { refuseBinaryNames, type SheetEntry } from "./binary-book";
import { ByteReader } from "./byte-reader";

const mostEntries = 10_000;

export function sheetEntries(payload: Uint8Array, format: BinaryFormat): SheetEntry[] {
  const isWide = format === "XLSB";
  const reader = new ByteReader(payload);
  const unsigned = () => (isWide ? reader.uint32() : reader.uint16());
  const signed = () => (isWide ? reader.int32() : reader.int16());
  const count = unsigned();
  // The size has to fit exactly: three XLS entries need 2 + 3 * 6 = 20 bytes, of which 18 are left
  // after the count.
  if (count > mostEntries || reader.left !== (isWide ? 12 : 6) * count) refuseBinaryNames();
  // Properties are evaluated in the order written, which is the order of the bytes.
  return Array.from({ length: count }, () => ({
    link: unsigned(),
    first: signed(),
    last: signed(),
  }));
}
