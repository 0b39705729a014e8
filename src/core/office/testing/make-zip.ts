// Builds ZIP archives record by record, so that a test can break any one field.

import { crc32, deflateRawSync } from "node:zlib";

export type ZipEntry = {
  name: string | Buffer;
  data?: string | Uint8Array; // unpacked
  packed?: Uint8Array; // in place of the data deflated
  method?: number;
  flags?: number;
  size?: number; // as stated, in both headers
  checksum?: number;
  mode?: number; // Unix file mode
  extra?: Buffer; // in the directory
  localExtra?: Buffer;
  localName?: string;
  /**
   * Changes the flags in the local header alone. Whether sizes are zeroed and a descriptor follows
   * is still decided by `flags`.
   */
  localFlags?: number;
  localSize?: number;
  localTime?: number;
  descriptor?: Buffer; // after the data
  before?: string; // bytes that belong to no entry
};

type ZipEnd = {
  gap?: string; // between the last record and the directory
  comment?: string;
  count?: number;
  disk?: number;
  after?: string;
};

/**
 * Lays out the local records, the optional gap, the directory and the end record. Offsets are
 * computed from the real lengths, so an archive without overrides is consistent, and each override
 * makes just its own field differ.
 */
export function makeZip(entries: ZipEntry[], end: ZipEnd = {}): Buffer {
  const records: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const entry of entries) {
    const { method = 8, flags = 0, extra = Buffer.alloc(0), localExtra = Buffer.alloc(0) } = entry;
    const data = Buffer.from(entry.data ?? "");
    const name = Buffer.from(entry.name);
    // Method 0 stores the data as it is. Any other number deflates it, so a test of an unknown
    // method still has a body unless it passes `packed`.
    const packed = entry.packed ?? (method === 0 ? data : deflateRawSync(data));
    // Checksum, packed size, unpacked size: the order in which ZIP headers and descriptors hold
    // them. The packed size is always the real one.
    const sizes = [entry.checksum ?? crc32(data), packed.length, entry.size ?? data.length];
    const localName = Buffer.from(entry.localName ?? name);
    const before = Buffer.from(entry.before ?? "");
    const fields = (chosenFlags: number, time = 0) => [...u16(20, chosenFlags, method, time, 0x21)];
    const localSizes = [...sizes.slice(0, 2), entry.localSize ?? sizes[2]!];
    // Flag 8 means that sizes follow the data: the local header then holds three zeros,
    // `localSize` has no effect, and a descriptor with the real values is appended unless the
    // entry brings its own.
    const record = Buffer.concat([
      before,
      Buffer.from([
        ...u32(0x04034b50),
        ...fields(entry.localFlags ?? flags, entry.localTime),
        ...u32(...(flags & 8 ? [0, 0, 0] : localSizes)),
        ...u16(localName.length, localExtra.length),
      ]),
      localName,
      localExtra,
      packed,
      entry.descriptor ?? Buffer.from(flags & 8 ? u32(0x08074b50, ...sizes) : []),
    ]);
    // The offset skips the `before` bytes and points at the header itself. The mode sits in the
    // upper 16 bits; `>>> 0` is needed because 0x81a4 shifted by 16 would otherwise be a negative
    // number.
    directory.push(
      Buffer.from([
        ...u32(0x02014b50),
        ...u16(20),
        ...fields(flags),
        ...u32(...sizes),
        ...u16(name.length, extra.length, 0, 0, 0),
        ...u32(((entry.mode ?? 0) << 16) >>> 0, offset + before.length),
      ]),
      name,
      extra,
    );
    records.push(record);
    offset += record.length;
  }
  const gap = Buffer.from(end.gap ?? "");
  const listing = Buffer.concat(directory);
  const comment = Buffer.from(end.comment ?? "");
  // Stated twice in the end record, so an override makes both counts wrong together.
  const count = end.count ?? entries.length;
  return Buffer.concat([
    ...records,
    gap,
    listing,
    Buffer.from([
      ...u32(0x06054b50),
      ...u16(end.disk ?? 0, 0, count, count),
      ...u32(listing.length, offset + gap.length),
      ...u16(comment.length),
    ]),
    comment,
    Buffer.from(end.after ?? ""),
  ]);
}

/**
 * Low byte first, as ZIP wants it: 300 gives 44, 1. Bits above the sixteenth are dropped.
 */
export function u16(...values: number[]): number[] {
  return values.flatMap((value) => [value & 0xff, (value >> 8) & 0xff]);
}

/**
 * Low half first, so 0x04034b50 comes out as 50 4b 03 04. The unsigned shift keeps checksums with
 * a set top bit intact.
 */
export function u32(...values: number[]): number[] {
  return values.flatMap((value) => u16(value & 0xffff, value >>> 16));
}
