// Reads an Office package. It accepts only a plain ZIP archive that agrees with
// itself: one reading of it exists, so no other program can see other parts in it
// than we do. All sizes are tested before anything is unpacked, and no part can
// unpack to more than it states.

import { crc32, inflateRawSync, type ZlibOptions } from "node:zlib";
import { fail, hasStatus } from "../../model/fail";
import { isCompoundFile } from "../compound/read-compound";
import { failOverLimits, limits } from "../limits";
import type { OfficeFiles } from "../office-files";
import { inflateAside, worthAThread, type Inflated } from "./aside";
import { extraFields, partName } from "./part-name";

const endSignature = 0x06054b50;
const directorySignature = 0x02014b50;
const localSignature = 0x04034b50;
const descriptorSignature = 0x08074b50;

const endSize = 22;
const directoryHeaderSize = 46;
const localHeaderSize = 30;
const longestComment = 0xffff;

const hasDescriptor = 0x0008;
const deflateOptions = 0x0006;
const allowedFlags = 0x080e;
const stored = 0;
const deflated = 8;

const folderType = 0x4000;
const plainFileType = 0x8000;

/** What the directory says of one entry. */
type DirectoryRecord = {
  rawName: Buffer;
  version: number;
  flags: number;
  method: number;
  checksum: number; // CRC-32 of the unpacked bytes
  packedSize: number;
  size: number; // unpacked
  start: number; // of the local header
  fileType: number; // as Unix has it; 0 where the archive says nothing of it
  extraStart: number;
  extraLength: number;
  next: number; // just past the record
};

type Entry = DirectoryRecord & {
  name: string;
  dataStart: number;
  end: number; // just past the data and its descriptor
};

type Directory = { start: number; end: number; entries: number };

type ArchiveRules = {
  allowMacros?: boolean;
  largestPart?: number; // in bytes once unpacked
};

export function readOfficeArchive(input: Uint8Array, rules?: ArchiveRules): OfficeFiles {
  const { bytes, entries } = openArchive(input, rules);
  return new Map(entries.map((entry) => [entry.name, unpack(bytes, entry)]));
}

/**
 * The same, but large parts are unpacked side by side on other threads. `spare` names one
 * whose bytes nobody needs: it comes empty.
 */
export async function readAside(
  input: Uint8Array,
  { spare, ...rules }: ArchiveRules & { spare?: string } = {},
): Promise<OfficeFiles> {
  try {
    const { bytes, entries } = openArchive(input, rules);
    const parts = entries.map(async (entry) => {
      const part = entry.name === spare ? new Uint8Array() : await unpackAside(bytes, entry);
      return [entry.name, part] as const;
    });
    return new Map(await Promise.all(parts));
  } catch (error) {
    return failUnreadable(error);
  }
}

/** One part alone, for questions about a package that opened before. */
export function readOfficePart(input: Uint8Array, name: string): Uint8Array | undefined {
  const { bytes, entries } = openArchive(input);
  const entry = entries.find((each) => each.name === name);
  return entry && unpack(bytes, entry);
}

function openArchive(
  input: Uint8Array,
  { allowMacros = false, largestPart = limits.part }: ArchiveRules = {},
): { bytes: Buffer; entries: Entry[] } {
  if (!(input instanceof Uint8Array)) fail(400, "Invalid or damaged Office archive.");
  if (input.length > limits.input) failOverLimits();
  if (input.length < endSize) fail(400, "Invalid or damaged Office archive.");
  const bytes = Buffer.from(input.buffer, input.byteOffset, input.length);
  if (isEncryptedPackage(bytes))
    fail(400, "A password protects this file. Remove it in the program that set it, then open it.");

  const directory = findDirectory(bytes);
  const entries = readEntries(bytes, directory, { allowMacros, largestPart });
  assertContiguous(entries, directory.start);
  return { bytes, entries };
}

/** Reads a package for editing: every refusal has a status and a sentence for the user. */
export function validateOfficeArchive(bytes: Uint8Array, rules?: ArchiveRules): OfficeFiles {
  try {
    return readOfficeArchive(bytes, rules);
  } catch (error) {
    return failUnreadable(error);
  }
}

function failUnreadable(error: unknown): never {
  if (hasStatus(error)) throw error;
  return fail(400, "Cannot open this Office file. It may be encrypted, damaged or too large.");
}

/** A compound file with the real package as one stream. Names in it are in UTF-16. */
function isEncryptedPackage(bytes: Buffer): boolean {
  return isCompoundFile(bytes) && bytes.includes("EncryptedPackage", 0, "utf16le");
}

function findDirectory(bytes: Buffer): Directory {
  const end = findEndRecord(bytes);
  if (end === undefined) return fail(400, "Office archive directory is missing or truncated.");
  const entries = bytes.readUInt16LE(end + 10);
  const size = bytes.readUInt32LE(end + 12);
  const start = bytes.readUInt32LE(end + 16);
  if (
    bytes.readUInt16LE(end + 4) !== 0 ||
    bytes.readUInt16LE(end + 6) !== 0 ||
    bytes.readUInt16LE(end + 8) !== entries ||
    entries === 0xffff ||
    size === 0xffffffff ||
    start === 0xffffffff
  )
    fail(400, "Split or ZIP64 Office archives are unsupported.");
  if (entries > limits.entries) failOverLimits();
  if (start + size !== end) fail(400, "Invalid Office archive directory bounds.");
  return { start, end, entries };
}

function findEndRecord(bytes: Buffer): number | undefined {
  const last = bytes.length - endSize;
  for (let at = last; at >= Math.max(0, last - longestComment); at--)
    if (
      bytes.readUInt32LE(at) === endSignature &&
      at + endSize + bytes.readUInt16LE(at + 20) === bytes.length
    )
      return at;
  return undefined;
}

function readEntries(
  bytes: Buffer,
  directory: Directory,
  { allowMacros, largestPart }: Required<ArchiveRules>,
): Entry[] {
  const entries: Entry[] = [];
  const keys = new Set<string>();
  let total = 0;
  let at = directory.start;
  for (let count = 0; count < directory.entries; count++) {
    const record = readRecord(bytes, at, directory.end);
    const { rawName, flags, size, extraStart, extraLength } = record;
    total += size;
    if (size > largestPart || total > limits.total) failOverLimits();

    const { name, key, directory: isFolder } = partName(rawName, flags);
    if (keys.has(key)) fail(400, "Duplicate or aliased Office archive part.");
    keys.add(key);
    if (/_xmlsignatures/i.test(name)) fail(400, "Digitally signed Office packages stay unchanged.");
    if (!allowMacros && /vbaProject/i.test(name))
      fail(400, "Signed or macro-enabled files cannot be edited here");
    checkFileType(record, isFolder);
    extraFields(bytes, extraStart, extraLength, rawName, name);

    const entry: Entry = { ...record, name, dataStart: 0, end: 0 };
    locateData(bytes, entry, directory.start);
    entries.push(entry);
    at = record.next;
  }
  if (at !== directory.end) fail(400, "Office archive directory count or length disagrees.");
  return entries;
}

function readRecord(bytes: Buffer, at: number, directoryEnd: number): DirectoryRecord {
  if (at + directoryHeaderSize > directoryEnd || bytes.readUInt32LE(at) !== directorySignature)
    fail(400, "Invalid Office archive directory entry.");
  const nameStart = at + directoryHeaderSize;
  const extraStart = nameStart + bytes.readUInt16LE(at + 28);
  const extraLength = bytes.readUInt16LE(at + 30);
  const record: DirectoryRecord = {
    rawName: bytes.subarray(nameStart, extraStart),
    version: bytes.readUInt16LE(at + 6),
    flags: bytes.readUInt16LE(at + 8),
    method: bytes.readUInt16LE(at + 10),
    checksum: bytes.readUInt32LE(at + 16),
    packedSize: bytes.readUInt32LE(at + 20),
    size: bytes.readUInt32LE(at + 24),
    start: bytes.readUInt32LE(at + 42),
    fileType: (bytes.readUInt32LE(at + 38) >>> 16) & 0xf000,
    extraStart,
    extraLength,
    next: extraStart + extraLength + bytes.readUInt16LE(at + 32),
  };
  const { flags, method, packedSize, size, start, next } = record;
  const isSplit = bytes.readUInt16LE(at + 34) !== 0;
  if (next > directoryEnd || isSplit || [start, packedSize, size].includes(0xffffffff))
    fail(400, "Invalid or ZIP64 Office archive entry.");
  // Some programs give the options to empty folders too, where they say nothing.
  const hasOptions = (flags & deflateOptions) !== 0 && packedSize > 0;
  if (
    flags & ~allowedFlags ||
    (method !== stored && method !== deflated) ||
    (method === stored && hasOptions)
  )
    fail(400, "Encrypted or unsupported Office archive compression.");
  return record;
}

function checkFileType({ fileType, method, size, packedSize }: DirectoryRecord, isFolder: boolean) {
  if (fileType !== 0 && fileType !== (isFolder ? folderType : plainFileType))
    fail(400, "Links or special files are unsupported in Office archives.");
  if (isFolder && (size !== 0 || (method === stored && packedSize !== 0)))
    fail(400, "Invalid Office archive directory data.");
}

/**
 * Finds the data of an entry, once its own header says the same as the directory. Only its
 * time may differ: nothing is read by it.
 */
function locateData(bytes: Buffer, entry: Entry, directoryStart: number) {
  const at = entry.start;
  if (at + localHeaderSize > directoryStart || bytes.readUInt32LE(at) !== localSignature)
    fail(400, "Invalid Office archive local header.");
  const nameStart = at + localHeaderSize;
  const extraStart = nameStart + bytes.readUInt16LE(at + 26);
  const extraLength = bytes.readUInt16LE(at + 28);
  entry.dataStart = extraStart + extraLength;
  entry.end = entry.dataStart + entry.packedSize;
  if (entry.end > directoryStart || !bytes.subarray(nameStart, extraStart).equals(entry.rawName))
    fail(400, "Conflicting Office archive local filename or bounds.");
  if (
    bytes.readUInt16LE(at + 4) !== entry.version ||
    bytes.readUInt16LE(at + 6) !== entry.flags ||
    bytes.readUInt16LE(at + 8) !== entry.method
  )
    fail(400, "Conflicting Office archive local metadata.");
  extraFields(bytes, extraStart, extraLength, entry.rawName, entry.name);

  const describedLater = (entry.flags & hasDescriptor) !== 0;
  const agrees = (offset: number, value: number) => {
    const local = bytes.readUInt32LE(at + offset);
    return local === value || (describedLater && local === 0);
  };
  if (!agrees(14, entry.checksum) || !agrees(18, entry.packedSize) || !agrees(22, entry.size))
    fail(400, "Conflicting Office archive sizes or checksum.");
  if (describedLater) entry.end = descriptorEnd(bytes, entry, directoryStart);
}

/** The descriptor after the data may begin with a signature or not; both forms are in use. */
function descriptorEnd(bytes: Buffer, entry: Entry, directoryStart: number): number {
  const describes = (at: number) =>
    at + 12 <= directoryStart &&
    bytes.readUInt32LE(at) === entry.checksum &&
    bytes.readUInt32LE(at + 4) === entry.packedSize &&
    bytes.readUInt32LE(at + 8) === entry.size;
  const at = entry.end;
  if (describes(at)) return at + 12;
  if (bytes.readUInt32LE(at) === descriptorSignature && describes(at + 4)) return at + 16;
  return fail(400, "Invalid Office archive data descriptor.");
}

/** Bytes that no entry owns could be read as parts by other programs. */
function assertContiguous(entries: Entry[], directoryStart: number) {
  let end = 0;
  for (const entry of entries.toSorted((a, b) => a.start - b.start)) {
    if (entry.start !== end) fail(400, "Overlapping or unindexed Office archive data.");
    end = entry.end;
  }
  if (end !== directoryStart) fail(400, "Unindexed Office archive data.");
}

function unpack(bytes: Buffer, entry: Entry): Uint8Array {
  const packed = packedBytes(bytes, entry);
  if (entry.method === stored) return checkedPart(new Uint8Array(packed), entry);
  return inflatedPart(inflateUpTo(entry.size, packed), packed, entry);
}

async function unpackAside(bytes: Buffer, entry: Entry): Promise<Uint8Array> {
  if (entry.method === stored || entry.size < worthAThread) return unpack(bytes, entry);
  const packed = packedBytes(bytes, entry);
  const inflated = await inflateAside(packed, inflation(entry.size)).catch(failDamaged);
  return inflatedPart(inflated, packed, entry);
}

function packedBytes(bytes: Buffer, { method, size, packedSize, dataStart }: Entry): Buffer {
  if (method === stored && packedSize !== size) fail(400, "Stored Office part length disagrees.");
  return bytes.subarray(dataStart, dataStart + packedSize);
}

function checkedPart(part: Uint8Array, { size, checksum }: Entry): Uint8Array {
  if (part.length !== size || crc32(part) !== checksum)
    fail(400, "Office archive part checksum or length disagrees.");
  return part;
}

function inflatedPart({ buffer, engine }: Inflated, packed: Buffer, entry: Entry): Uint8Array {
  if (engine.bytesWritten !== packed.length) fail(400, "Unconsumed compressed Office part data.");
  return checkedPart(new Uint8Array(buffer.buffer, buffer.byteOffset, buffer.length), entry);
}

function inflateUpTo(size: number, packed: Buffer): Inflated {
  try {
    return inflateRawSync(packed, inflation(size)) as unknown as Inflated;
  } catch {
    return failDamaged();
  }
}

function inflation(size: number): ZlibOptions {
  // One byte more than needed, so that the output fits one piece of memory.
  return { maxOutputLength: Math.max(1, size), chunkSize: Math.max(64, size + 1), info: true };
}

function failDamaged(): never {
  return fail(400, "Damaged or oversized compressed Office part.");
}
