// Reads the directory of a compound file. Such files come from strangers: the whole
// tree is checked and each stream finds its place before anything is unpacked, and all
// streams together are never larger than the file.

import { compoundRoot, type CompoundEntry, type CompoundStorage } from "./compound-file";
import {
  entryTypes,
  field,
  free,
  header,
  signature,
  smallSector,
  smallStreamLimit,
} from "./layout";
import { damagedFile, Sectors, sectorTable } from "./sectors";

const deepestStorage = 64; // storages within each other

/** Whether these are the bytes of a compound file, damaged or not. */
export function isCompoundFile(bytes: Uint8Array): boolean {
  return signature.every((byte, at) => bytes[at] === byte);
}

/** The root storage. */
export function readCompound(bytes: Uint8Array): CompoundStorage {
  if (!isCompoundFile(bytes) || bytes.length < header.size) throw damagedFile();
  const file = viewOf(bytes);
  const isLarge = file.getUint16(header.version, true) === 4;
  const sectorSize = isLarge ? 4096 : 512;
  if (
    2 ** file.getUint16(header.sectorShift, true) !== sectorSize ||
    2 ** file.getUint16(header.smallSectorShift, true) !== smallSector ||
    file.getUint32(header.smallStreamLimit, true) !== smallStreamLimit
  )
    throw damagedFile();

  const table = sectorTable(file, sectorSize);
  const sectors = new Sectors(bytes.subarray(sectorSize), sectorSize, table);
  const chainFrom = (at: number) => sectors.read(sectors.takeAll(file.getUint32(at, true)));
  const directory = new Directory(viewOf(chainFrom(header.directoryStart)), isLarge);
  const smallTable = numbersIn(viewOf(chainFrom(header.smallTableStart)));
  const { start, size } = directory.place(0);
  const smallStreams = sectors.read(sectors.take(start, size), size);
  const smallSectors = new Sectors(smallStreams, smallSector, smallTable);

  function entriesOf(storage: number, depth: number): CompoundEntry[] {
    if (depth > deepestStorage) throw damagedFile();
    return directory.children(storage).map((id): CompoundEntry => {
      const type = directory.type(id);
      const named = { name: directory.name(id), marks: directory.marks(id) };
      if (type === entryTypes.storage)
        return { type: "storage", ...named, entries: entriesOf(id, depth + 1) };
      if (type !== entryTypes.stream) throw damagedFile();
      const { start, size } = directory.place(id);
      const space = size < smallStreamLimit ? smallSectors : sectors;
      const chain = space.take(start, size);
      return { type: "stream", ...named, size, read: () => space.read(chain, size) };
    });
  }
  return { ...compoundRoot(entriesOf(0, 0)), marks: directory.marks(0) };
}

/** The entries of a directory by their number. The root has 0. */
class Directory {
  readonly #entries: DataView;
  readonly #hasLongSizes: boolean; // in older files the upper half may be anything
  readonly #seen: Uint8Array; // which entries have their place in the tree

  constructor(entries: DataView, hasLongSizes: boolean) {
    this.#entries = entries;
    this.#hasLongSizes = hasLongSizes;
    this.#seen = new Uint8Array(entries.byteLength / field.size);
    this.#seen[0] = 1;
    if (this.#seen.length === 0 || this.type(0) !== entryTypes.root) throw damagedFile();
  }

  type(id: number): number {
    return this.#entries.getUint8(id * field.size + field.type);
  }

  name(id: number): string {
    const length = this.#entries.getUint16(id * field.size + field.nameLength, true);
    if (length < 4 || length > field.nameLength || length % 2 !== 0) throw damagedFile();
    return this.#bytes(id, 0, length - 2).toString("utf16le");
  }

  marks(id: number): Uint8Array {
    return new Uint8Array(this.#bytes(id, field.marks, field.start));
  }

  place(id: number): { start: number; size: number } {
    const upper = this.#hasLongSizes ? this.#number(id, field.streamSize + 4) : 0;
    return {
      start: this.#number(id, field.start),
      size: this.#number(id, field.streamSize) + upper * 2 ** 32,
    };
  }

  /** A storage's own entries. They form a tree, each in one place. */
  children(storage: number): number[] {
    const found: number[] = [];
    const waiting = [this.#number(storage, field.child)];
    for (let id = waiting.pop(); id !== undefined; id = waiting.pop()) {
      if (id === free) continue;
      if (this.#seen[id] !== 0) throw damagedFile();
      this.#seen[id] = 1;
      found.push(id);
      waiting.push(this.#number(id, field.right), this.#number(id, field.left));
    }
    return found;
  }

  #number(id: number, at: number): number {
    return this.#entries.getUint32(id * field.size + at, true);
  }

  #bytes(id: number, from: number, to: number): Buffer {
    const { buffer, byteOffset } = this.#entries;
    return Buffer.from(buffer, byteOffset + id * field.size + from, to - from);
  }
}

function numbersIn(bytes: DataView): Uint32Array {
  const count = bytes.byteLength / 4;
  return Uint32Array.from({ length: count }, (_, at) => bytes.getUint32(at * 4, true));
}

function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}
