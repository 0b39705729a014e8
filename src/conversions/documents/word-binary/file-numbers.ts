/** Reads the little-endian numbers of a stream. Beyond its end it fails with `message`. */
export class FileNumbers {
  readonly bytes: Uint8Array;
  readonly #view: DataView;
  readonly #message: string;

  constructor(bytes: Uint8Array, message: string) {
    this.bytes = bytes;
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    this.#message = message;
  }

  u8(at: number): number {
    this.#check(at + 1);
    return this.#view.getUint8(at);
  }

  u16(at: number): number {
    this.#check(at + 2);
    return this.#view.getUint16(at, true);
  }

  u32(at: number): number {
    this.#check(at + 4);
    return this.#view.getUint32(at, true);
  }

  #check(end: number) {
    if (end > this.bytes.length) throw new Error(this.#message);
  }
}
