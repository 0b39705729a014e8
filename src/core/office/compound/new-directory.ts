// The directory of a new compound file: one record for each entry, and for each storage
// a search tree of its own entries. On the way every stream gets its sectors.

import { compareNames } from "./compare-names";
import type { CompoundEntry, CompoundStorage } from "./compound-file";
import { entryTypes, field, free, smallStreamLimit } from "./layout";
import type { NewSectors } from "./new-sectors";

const longestName = 31; // UTF-16 units
const [red, black] = [0, 1];

/** The root's record comes first. `smallSectors` takes the small streams. */
export function newDirectory(
  root: CompoundStorage,
  sectors: NewSectors,
  smallSectors: NewSectors,
): Buffer[] {
  const records = [newRecord(root, entryTypes.root)];

  function addEntries(storage: CompoundStorage, record: Buffer): void {
    const sorted = [...storage.entries].sort((one, other) => compareNames(one.name, other.name));
    const twin = sorted.find(
      (entry, at) => at > 0 && !compareNames(entry.name, sorted[at - 1]!.name),
    );
    if (twin) throw new Error(`Two entries of this file are named ${twin.name}.`);
    const first = records.length;
    for (const entry of sorted) records.push(newRecord(entry, entryTypes[entry.type]));
    record.writeUInt32LE(searchTree(records, first, records.length), field.child);
    sorted.forEach((entry, at) => {
      const own = records[first + at]!;
      if (entry.type === "storage") return addEntries(entry, own);
      const space = entry.size < smallStreamLimit ? smallSectors : sectors;
      writePlace(own, space.add(entry.read()), entry.size);
    });
  }

  addEntries(root, records[0]!);
  return records;
}

export function emptyRecord(): Buffer {
  const record = Buffer.alloc(field.size);
  for (const none of [field.left, field.right, field.child]) record.writeUInt32LE(free, none);
  return record;
}

function newRecord({ name, marks }: CompoundEntry, type: number): Buffer {
  if (name.length === 0 || name.length > longestName)
    throw new Error(`Names in this file have 1 to ${longestName} characters.`);
  const record = emptyRecord();
  record.write(name, "utf16le");
  record.writeUInt16LE((name.length + 1) * 2, field.nameLength);
  record.writeUInt8(type, field.type);
  record.writeUInt8(black, field.color);
  if (marks) record.set(marks, field.marks);
  return record;
}

export function writePlace(record: Buffer, start: number, size: number): void {
  record.writeUInt32LE(start, field.start);
  record.writeUInt32LE(size, field.streamSize);
}

/**
 * Joins sorted records to a balanced tree and gives its top. Black ones must be as many on
 * each way down, so those in a last level that isn't full are red.
 */
function searchTree(
  records: Buffer[],
  from: number,
  to: number,
  fullLevels = Math.floor(Math.log2(to - from + 1)),
): number {
  if (from === to) return free;
  const top = (from + to) >> 1;
  const record = records[top]!;
  record.writeUInt8(fullLevels > 0 ? black : red, field.color);
  record.writeUInt32LE(searchTree(records, from, top, fullLevels - 1), field.left);
  record.writeUInt32LE(searchTree(records, top + 1, to, fullLevels - 1), field.right);
  return top;
}
