// Reads numbers and texts one after the other. Bytes that aren't there refuse the file.

import { refuseBinaryNames } from "./binary-book";

export class ByteReader {
  readonly #bytes: Buffer;
  #at: number;

  constructor(bytes: Uint8Array, at = 0) {
    this.#bytes = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
    this.#at = at;
  }

  get left(): number {
    return this.#bytes.length - this.#at;
  }

  bytes(count: number): Buffer {
    if (count > this.left) refuseBinaryNames();
    this.#at += count;
    return this.#bytes.subarray(this.#at - count, this.#at);
  }

  byte(): number {
    return this.bytes(1)[0]!;
  }

  uint16(): number {
    return this.bytes(2).readUInt16LE(0);
  }

  int16(): number {
    return this.bytes(2).readInt16LE(0);
  }

  uint32(): number {
    return this.bytes(4).readUInt32LE(0);
  }

  int32(): number {
    return this.bytes(4).readInt32LE(0);
  }

  double(): number {
    return this.bytes(8).readDoubleLE(0);
  }

  wideText(length: number): string {
    return this.bytes(2 * length).toString("utf16le");
  }

  /** Characters of one byte each when `width` is 0, of two when it is 1. */
  text(length: number, width: number): string {
    if (width > 1) refuseBinaryNames();
    return width === 0 ? this.bytes(length).toString("latin1") : this.wideText(length);
  }
}
