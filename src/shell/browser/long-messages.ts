import { randomUUID } from "node:crypto";

const pieceLength = 8 * 1024 * 1024; // bytes, far below what the browser takes at once

/** Messages that are too long to be handed to a page. They wait until it fetches them. */
export class LongMessages {
  #pieces = new Map<string, Uint8Array>();

  /** Answers where the page finds the text, piece by piece. */
  keep(text: string): string[] {
    const bytes = Buffer.from(text);
    const paths: string[] = [];
    for (let start = 0; start < bytes.length; start += pieceLength) {
      const path = `/message-${randomUUID()}`;
      this.#pieces.set(path, bytes.subarray(start, start + pieceLength));
      paths.push(path);
    }
    return paths;
  }

  /** Gives each piece once. */
  take(path: string): Uint8Array | undefined {
    const piece = this.#pieces.get(path);
    this.#pieces.delete(path);
    return piece;
  }
}
