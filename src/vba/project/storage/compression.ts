// The compressed form of a macro project's texts. A text is cut into slices of 4,096
// bytes, and each becomes a chunk of its own: bytes as they are, and copies of what came
// shortly before. Eight of these stand behind a byte that tells which is which.

const sliceSize = 4096;
const largestContainer = 8 * 1024 * 1024;
const largestText = 2 * 1024 * 1024;

const containerSignature = 1;
const chunkSignature = 0x3000;
const isCompressed = 0x8000;
const rawHeader = chunkSignature | (sliceSize - 1);

const shortestCopy = 3;
const mostCandidates = 128; // earlier places that are tried for each copy

/**
 * How many bits of a copy token hold the distance, with `done` bytes of the slice before it.
 * The other bits hold the length.
 */
function distanceBits(done: number): number {
  return done <= 16 ? 4 : 32 - Math.clz32(done - 1);
}

export function decompressVba(container: Uint8Array, limit = largestText): Uint8Array<ArrayBuffer> {
  if (container[0] !== containerSignature || container.length > largestContainer)
    throw new Error("Invalid VBA compressed container.");
  const slices: Uint8Array[] = [];
  let size = 0;
  for (let at = 1; at < container.length;) {
    if (at + 2 > container.length) throw new Error("Truncated VBA chunk.");
    const header = container[at]! | (container[at + 1]! << 8);
    const end = at + (header & (sliceSize - 1)) + 3;
    if ((header & 0x7000) !== chunkSignature || end > container.length)
      throw new Error("Invalid VBA chunk bounds.");
    const chunk = container.subarray(at + 2, end);
    const slice = header & isCompressed ? unpacked(chunk, limit - size) : rawSlice(chunk, header);
    size += slice.length;
    if (size > limit) throw tooLong();
    slices.push(slice);
    at = end;
  }
  const text = new Uint8Array(size);
  let filled = 0;
  for (const slice of slices) {
    text.set(slice, filled);
    filled += slice.length;
  }
  return text;
}

function rawSlice(chunk: Uint8Array, header: number): Uint8Array {
  if (header !== rawHeader) throw new Error("Invalid uncompressed VBA chunk.");
  return chunk;
}

function unpacked(chunk: Uint8Array, room: number): Uint8Array {
  const slice = new Uint8Array(sliceSize);
  const limit = Math.min(sliceSize, room);
  let done = 0;
  for (let at = 0; at < chunk.length;) {
    const flags = chunk[at++]!;
    for (let token = 0; token < 8 && at < chunk.length; token += 1) {
      if ((flags >> token) & 1) {
        if (at + 2 > chunk.length) throw new Error("Truncated VBA copy token.");
        const copy = chunk[at]! | (chunk[at + 1]! << 8);
        at += 2;
        const bits = distanceBits(done);
        const distance = (copy >> (16 - bits)) + 1;
        const end = done + (copy & (0xffff >> bits)) + shortestCopy;
        if (distance > done || end > sliceSize) throw new Error("Invalid VBA copy token.");
        // Byte by byte: a copy may repeat what it has just written.
        for (; done < end; done += 1) slice[done] = slice[done - distance]!;
      } else slice[done++] = chunk[at++]!;
      if (done > limit) throw tooLong();
    }
  }
  return slice.subarray(0, done);
}

function tooLong(): Error {
  return new Error("VBA source exceeds the decompression limit.");
}

/** What comes out is unpacked again to make sure that it gives back `text`. */
export function compressVba(text: Uint8Array): Uint8Array<ArrayBuffer> {
  if (text.length === 0 || text.length > largestText)
    throw new Error("VBA source exceeds the compression limit.");
  const parts: Uint8Array[] = [Uint8Array.of(containerSignature)];
  for (let at = 0; at < text.length; at += sliceSize)
    parts.push(chunkOf(text.subarray(at, at + sliceSize)));
  const container = new Uint8Array(Buffer.concat(parts));
  if (!Buffer.from(text).equals(decompressVba(container)))
    throw new Error("VBA source compression verification failed.");
  return container;
}

function chunkOf(slice: Uint8Array): Uint8Array {
  const packed = packedSlice(slice);
  if (packed.length <= sliceSize)
    return Buffer.concat([u16(isCompressed | chunkSignature | (packed.length - 1)), packed]);
  if (slice.length === sliceSize) return Buffer.concat([u16(rawHeader), slice]);
  throw new Error(
    "This VBA source chunk cannot yet be stored without padding. Shorten the module or save its source separately.",
  );
}

function packedSlice(slice: Uint8Array): Uint8Array {
  const packed = new Uint8Array(slice.length + Math.ceil(slice.length / 8));
  const earlier = new EarlierPlaces(slice);
  let filled = 0;
  for (let at = 0; at < slice.length;) {
    const flags = filled++;
    for (let token = 0; token < 8 && at < slice.length; token += 1) {
      const { length, distance } = earlier.longestCopy(at);
      if (length > 0) {
        const copy = ((distance - 1) << (16 - distanceBits(at))) | (length - shortestCopy);
        packed[flags]! |= 1 << token;
        packed.set(u16(copy), filled);
        filled += 2;
      } else packed[filled++] = slice[at]!;
      for (const end = at + Math.max(1, length); at < end; at += 1) earlier.add(at);
    }
  }
  return packed.subarray(0, filled);
}

/** Finds where the next bytes of a slice stood before. Places are known by their first three. */
class EarlierPlaces {
  readonly #slice: Uint8Array;
  readonly #newest = new Map<number, number>();
  readonly #before = new Int16Array(sliceSize); // of each place, the last one that begins alike

  constructor(slice: Uint8Array) {
    this.#slice = slice;
  }

  add(at: number): void {
    const key = this.#key(at);
    this.#before[at] = this.#newest.get(key) ?? -1;
    this.#newest.set(key, at);
  }

  /** Of equally long ones the nearest; length 0 when there is none. */
  longestCopy(at: number): { length: number; distance: number } {
    const slice = this.#slice;
    const most = Math.min((0xffff >> distanceBits(at)) + shortestCopy, slice.length - at);
    let best = { length: 0, distance: 0 };
    if (most < shortestCopy) return best;
    let place = this.#newest.get(this.#key(at)) ?? -1;
    for (let tries = 0; place >= 0 && tries < mostCandidates; tries += 1) {
      let length = shortestCopy;
      while (length < most && slice[place + length] === slice[at + length]) length += 1;
      if (length > best.length) best = { length, distance: at - place };
      if (length === most) break;
      place = this.#before[place]!;
    }
    return best;
  }

  #key(at: number): number {
    return this.#slice[at]! | (this.#slice[at + 1]! << 8) | (this.#slice[at + 2]! << 16);
  }
}

function u16(value: number): Uint8Array {
  return Uint8Array.of(value & 0xff, value >> 8);
}
