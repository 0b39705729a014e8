import { randomUUID } from "node:crypto";
import { promisify } from "node:util";
import { deflateRaw, deflateRawSync } from "node:zlib";

const pieceLength = 8 * 1024 * 1024; // bytes, far below what the browser takes at once
const sampleLength = 32 * 1024;

const fast = { level: 1 };
const deflated = promisify(deflateRaw);

/**
 * Messages that are too long to be handed to a page. They wait until it fetches them. The
 * browser takes longer over each megabyte than packing it does, unless it holds pictures.
 */
export class LongMessages {
  #pieces = new Map<string, Uint8Array>();

  /** Answers where the page finds the text, piece by piece. Names tell what is packed. */
  keep(text: string): string[] {
    const bytes = Buffer.from(text);
    const ending = isWorthPacking(bytes) ? ".deflated" : "";
    const paths: string[] = [];
    for (let start = 0; start < bytes.length; start += pieceLength) {
      const path = `/message-${randomUUID()}${ending}`;
      this.#pieces.set(path, bytes.subarray(start, start + pieceLength));
      paths.push(path);
    }
    return paths;
  }

  /** Gives each piece once. */
  take(path: string): Promise<Uint8Array> | undefined {
    const piece = this.#pieces.get(path);
    if (!piece) return undefined;
    this.#pieces.delete(path);
    return path.endsWith(".deflated") ? deflated(piece, fast) : Promise.resolve(piece);
  }
}

function isWorthPacking(bytes: Buffer): boolean {
  const middle = bytes.length >> 1;
  const sample = bytes.subarray(middle, middle + sampleLength);
  return deflateRawSync(sample, fast).length < sample.length / 2;
}
