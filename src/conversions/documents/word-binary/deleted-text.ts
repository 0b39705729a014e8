// Binary Word files keep text that a tracked change has deleted, and say so in its
// formatting. Without a look there, "12 days" would read "912 days".

import { FileNumbers } from "./file-numbers";
import { structures, type WordHeader } from "./read-header";

const deletion = 0x0800; // the property "deleted by a tracked change"
const shortDeletion = 0x41; // the same where a piece has room for one property alone
const pageSize = 512;
const unreadable = "Invalid Word formatting.";

/** Bytes that a property's value takes, by the highest bits of its number. */
const valueSizes = [1, 1, 2, 4, 2, 2, undefined, 3]; // or the value begins with its length

/** On is 1. Older programs write 0x81 for the opposite of the style, and no style deletes text. */
const isOn = (value: number | undefined) => value === 1 || value === 0x81;

/** Whether a list of properties says that its text is deleted. */
export function marksDeletion(properties: Uint8Array): boolean {
  let isDeleted = false;
  for (let at = 0; at + 2 < properties.length;) {
    const property = properties[at]! + properties[at + 1]! * 256;
    if (property === deletion) isDeleted = isOn(properties[at + 2]);
    at += 2 + (valueSizes[property >> 13] ?? 1 + properties[at + 2]!);
  }
  return isDeleted;
}

/** The same for a piece's own property: its number and value in one. */
export function marksDeletionShortly(change: number): boolean {
  return ((change >> 1) & 0x7f) === shortDeletion && isOn(change >> 8);
}

/**
 * One byte for each of the stream "WordDocument", 1 where deleted text stands. Nothing when
 * the formatting can't be read: the text is worth more.
 */
export function deletedBytes(
  document: Uint8Array,
  table: Uint8Array,
  { place }: WordHeader,
): Uint8Array | undefined {
  const { start, length } = place(structures.characterPages);
  try {
    return readPages(
      new FileNumbers(document, unreadable),
      new FileNumbers(table.subarray(start, start + length), unreadable),
    );
  } catch {
    return undefined;
  }
}

/** The pages list the runs of text in their order, each with its properties. */
function readPages(document: FileNumbers, list: FileNumbers): Uint8Array {
  const deleted = new Uint8Array(document.bytes.length);
  const pages = Math.floor((list.bytes.length - 4) / 8);
  let end = 0;
  for (let i = 0; i < pages; i += 1) {
    const page = (list.u32((pages + 1 + i) * 4) & 0x3f_ffff) * pageSize;
    const runs = document.u8(page + pageSize - 1);
    for (let run = 0; run < runs; run += 1) {
      const start = document.u32(page + run * 4);
      if (start < end) throw new Error(unreadable);
      end = document.u32(page + (run + 1) * 4);
      if (end <= start) throw new Error(unreadable);
      const properties = page + document.u8(page + (runs + 1) * 4 + run) * 2;
      const length = properties === page ? 0 : document.u8(properties);
      if (marksDeletion(document.bytes.subarray(properties + 1, properties + 1 + length)))
        deleted.fill(1, start, end);
    }
  }
  return deleted;
}
