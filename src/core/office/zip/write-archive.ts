// Packs parts into a ZIP archive, in their order and with one time for all, so
// that the same parts at the same time give the same bytes. Our own reader takes
// whatever is written here within its limits.

import { crc32, deflateRawSync, type ZlibOptions } from "node:zlib";
import { deflateAside, worthAThread } from "./aside";

type EntryOptions = {
  mtime?: Date; // now, unless given
  level?: number; // of compression, 0 to 9; 0 stores the part as it is
};

/** A part, or a part with options of its own. */
export type WritablePart = Uint8Array | [Uint8Array, EntryOptions];
export type WritableFiles = ReadonlyMap<string, WritablePart>;

type PackedEntry = {
  name: Buffer;
  packed: Uint8Array;
  shared: Buffer; // the fields that both headers have, from the needed version to the sizes
};

const utf8Name = 0x0800;
const stored = 0;
const deflated = 8;

export function writeOfficeArchive(files: WritableFiles, options?: EntryOptions): Uint8Array {
  return joinEntries(entriesOf(files, options).map(packEntry));
}

/**
 * Gives the same entries, for `joinEntries`. Large parts are compressed side by side on other
 * threads, which begin before this returns.
 */
export function packAside(files: WritableFiles, options?: EntryOptions): Promise<PackedEntry[]> {
  return Promise.all(
    entriesOf(files, options).map(async (entry) => {
      const compression = compressionOf(entry);
      if (!compression || entry.bytes.length < worthAThread) return packEntry(entry);
      return packedEntry(entry, await deflateAside(entry.bytes, compression));
    }),
  );
}

export function joinEntries(entries: readonly PackedEntry[]): Uint8Array {
  const records: Uint8Array[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const entry of entries) {
    const local = Buffer.concat([localHeader(entry), entry.name]);
    records.push(local, entry.packed);
    directory.push(directoryHeader(entry, offset), entry.name);
    offset += local.length + entry.packed.length;
  }
  const directorySize = directory.reduce((size, each) => size + each.length, 0);
  const end = endRecord(entries.length, directorySize, offset);
  const archive = Buffer.concat([...records, ...directory, end]);
  return new Uint8Array(archive.buffer, archive.byteOffset, archive.length);
}

type Entry = { name: string; bytes: Uint8Array; mtime: Date; level?: number | undefined };

function entriesOf(files: WritableFiles, options: EntryOptions = {}): Entry[] {
  const { mtime = new Date(), level } = options;
  return Array.from(files, ([name, value]) => {
    const [bytes, own] = Array.isArray(value) ? value : [value, {}];
    return { name, bytes, mtime, level, ...own };
  });
}

function packEntry(entry: Entry): PackedEntry {
  const compression = compressionOf(entry);
  return packedEntry(entry, compression && deflateRawSync(entry.bytes, compression));
}

/** Nothing for a part that is stored as it is. */
function compressionOf({ bytes, level }: Entry): ZlibOptions | undefined {
  const isStored = level === 0 || bytes.length === 0 || (!level && isCompact(bytes));
  return isStored ? undefined : { level };
}

function packedEntry({ name, bytes, mtime }: Entry, compressed?: Uint8Array): PackedEntry {
  const rawName = Buffer.from(name, "utf8");
  const packed = compressed ?? bytes;
  const shared = Buffer.alloc(22);
  shared.writeUInt16LE(compressed ? 20 : 10, 0);
  shared.writeUInt16LE(rawName.length > name.length ? utf8Name : 0, 2);
  shared.writeUInt16LE(compressed ? deflated : stored, 4);
  shared.writeUInt32LE(dosTime(mtime), 6);
  shared.writeUInt32LE(crc32(bytes), 10);
  shared.writeUInt32LE(packed.length, 14);
  shared.writeUInt32LE(bytes.length, 18);
  return { name: rawName, packed, shared };
}

const sampleSize = 64 * 1024;

/**
 * Whether compressing is a waste of time, as for most pictures. A sample from the middle
 * tells: compressing megabytes would hold up every save.
 */
function isCompact(bytes: Uint8Array): boolean {
  if (bytes.length < 4 * sampleSize) return false;
  const middle = bytes.length >> 1;
  const sample = bytes.subarray(middle, middle + sampleSize);
  return deflateRawSync(sample, { level: 1 }).length > 0.98 * sampleSize;
}

function localHeader({ name, shared }: PackedEntry): Buffer {
  const header = Buffer.alloc(30);
  header.writeUInt32LE(0x04034b50, 0);
  shared.copy(header, 4);
  header.writeUInt16LE(name.length, 26);
  return header;
}

function directoryHeader({ name, shared }: PackedEntry, localOffset: number): Buffer {
  const header = Buffer.alloc(46);
  header.writeUInt32LE(0x02014b50, 0);
  header.writeUInt16LE(20, 4); // version of the writer
  shared.copy(header, 6);
  header.writeUInt16LE(name.length, 28);
  header.writeUInt32LE(localOffset, 42);
  return header;
}

function endRecord(entries: number, directorySize: number, directoryStart: number): Buffer {
  const record = Buffer.alloc(22);
  record.writeUInt32LE(0x06054b50, 0);
  record.writeUInt16LE(entries, 8);
  record.writeUInt16LE(entries, 10);
  record.writeUInt32LE(directorySize, 12);
  record.writeUInt32LE(directoryStart, 16);
  return record;
}

/** Time and date in steps of two seconds, from 1980 to 2107. */
function dosTime(time: Date): number {
  const year = Math.min(Math.max(time.getFullYear(), 1980), 2107);
  const date = ((year - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate();
  const clock = (time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1);
  return ((date << 16) | clock) >>> 0;
}
