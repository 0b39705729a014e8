// Collects the tokens of one formula after the other, in a buffer as large as a formula may be.

export class TokenWriter {
  readonly #bytes: Buffer;
  readonly #overflow: string;
  #length = 0;

  /** `overflow` is the sentence for a formula that needs more bytes. */
  constructor(mostBytes: number, overflow: string) {
    this.#bytes = Buffer.alloc(mostBytes);
    this.#overflow = overflow;
  }

  get length(): number {
    return this.#length;
  }

  byte(...values: number[]): void {
    const start = this.#advance(values.length);
    values.forEach((value, index) => (this.#bytes[start + index] = value));
  }

  uint16(value: number): void {
    this.#bytes.writeUInt16LE(value, this.#advance(2));
  }

  uint32(value: number): void {
    this.#bytes.writeUInt32LE(value, this.#advance(4));
  }

  bytes(bytes: Uint8Array): void {
    this.#bytes.set(bytes, this.#advance(bytes.length));
  }

  /** Leaves room for numbers of 16 bits that are known later, and gives its place. */
  reserve(count: number): number {
    return this.#advance(2 * count);
  }

  put(place: number, value: number): void {
    this.#bytes.writeUInt16LE(value, place);
  }

  /** The formula. The next one begins empty, also when this one failed. */
  finish(write: () => void): Buffer {
    this.#length = 0;
    write();
    return Buffer.from(this.#bytes.subarray(0, this.#length));
  }

  #advance(count: number): number {
    const start = this.#length;
    if (start + count > this.#bytes.length) throw new Error(this.#overflow);
    this.#length += count;
    return start;
  }
}
