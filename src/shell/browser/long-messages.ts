import { randomUUID } from "node:crypto";
import { promisify } from "node:util";
import { deflateRaw, deflateRawSync, type ZlibOptions } from "node:zlib";

const pieceLength = 8 * 1024 * 1024; // bytes, far below what the browser takes at once
const sampleLength = 32 * 1024;

const fast = { level: 1 };
const deflate = promisify<Uint8Array, ZlibOptions, Buffer>(deflateRaw);

/**
 * Messages that are too long to be handed to a page. They wait until it fetches them. The
 * browser takes longer over each megabyte than packing it does, unless it holds pictures.
 */
export class LongMessages {
  #pieces = new Map<string, Promise<Uint8Array>>();

  /** Answers where the page finds the text, piece by piece. Names tell what is packed. */
  keep(text: string): string[] {
    const bytes = Buffer.from(text);
    const isPacked = isWorthPacking(bytes);
    const paths: string[] = [];
    for (let start = 0; start < bytes.length; start += pieceLength) {
      const path = `/message-${randomUUID()}${isPacked ? ".deflated" : ""}`;
      const piece = bytes.subarray(start, start + pieceLength);
      this.#pieces.set(path, isPacked ? deflated(piece) : Promise.resolve(piece));
      paths.push(path);
    }
    return paths;
  }

  /** Gives each piece once. */
  take(path: string): Promise<Uint8Array> | undefined {
    const piece = this.#pieces.get(path);
    this.#pieces.delete(path);
    return piece;
  }
}

/**
 * Another thread packs it before the page asks, and in few parts: each waits until this thread
 * has time for it, of which there is little while a large workbook is read.
 */
function deflated(piece: Uint8Array): Promise<Uint8Array> {
  return deflate(piece, { ...fast, chunkSize: Math.max(sampleLength, piece.length >> 2) });
}

function isWorthPacking(bytes: Buffer): boolean {
  const middle = bytes.length >> 1;
  const sample = bytes.subarray(middle, middle + sampleLength);
  return deflateRawSync(sample, fast).length < sample.length / 2;
}
