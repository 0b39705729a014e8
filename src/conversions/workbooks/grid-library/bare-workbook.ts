// The stream of records inside an XLS file. The spreadsheet library gets nothing else: it
// would unpack every stream of the file, and hundreds of them may claim the same bytes.

import { findEntry, findStream } from "../../../core/office/compound/compound-file";
import { isCompoundFile, readCompound } from "../../../core/office/compound/read-compound";

/** Workbooks from before 1997 may be such a stream already. */
export function bareWorkbook(bytes: Uint8Array): Uint8Array {
  if (!isCompoundFile(bytes)) return bytes;
  const file = readCompound(bytes);
  if (findEntry(file, "EncryptedPackage")) failLocked();
  const stream = findStream(file, "Workbook") ?? findStream(file, "Book");
  if (!stream) throw new Error("This file holds no workbook. The original file is unchanged.");
  return stream.read();
}

/** From before 1997. Its texts are in the code page of their computer. */
export function isOldWorkbook(bytes: Uint8Array): boolean {
  const [, , , , low, high] = bareWorkbook(bytes); // the version, in the first record
  return high !== 6 || low !== 0;
}

export function failLocked(): never {
  throw new Error("This workbook is protected by a password. The original file is unchanged.");
}
