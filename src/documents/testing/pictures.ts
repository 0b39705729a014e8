// Pictures for tests, from two pixels to as many bytes as asked for.

import { deflateSync } from "node:zlib";
import { encodeBase64 } from "../model/pictures/base64";
import { crc32 } from "../model/pictures/crc32";

/** A red and a blue pixel side by side. */
export const smallPng =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR42mP4zwAE/wEHAAH/PX2MSQAAAABJRU5ErkJggg==";

/** Eight by eight pixels from green to blue. */
export const smallJpeg =
  "data:image/jpeg;base64,/9j/2wBDABALDA4MChAODQ4SERATGCgaGBYWGDEjJR0oOjM9PDkzODdASFxOQERXRTc4UG1RV19iZ2hnPk1xeXBkeFxlZ2P/2wBDARESEhgVGC8aGi9jQjhCY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2P/wAARCAAIAAgDASIAAhEBAxEB/8QAFAABAAAAAAAAAAAAAAAAAAAAAP/EABcQAQADAAAAAAAAAAAAAAAAAAABBGH/xAAVAQEBAAAAAAAAAAAAAAAAAAAEBf/EABoRAAEFAQAAAAAAAAAAAAAAAAACAwQRMQX/2gAMAwEAAhEDEQA/AEVsATldGRej0wGKw//Z";

export type PngChunk = [type: string, data: Uint8Array];

/** A PNG file of any chunks, right or wrong, each with its right checksum. */
export function pngOf(...chunks: PngChunk[]): Uint8Array {
  const parts = chunks.map(([type, data]) => {
    const chunk = Buffer.alloc(data.length + 12);
    chunk.writeUInt32BE(data.length, 0);
    chunk.write(type, 4, "latin1");
    chunk.set(data, 8);
    chunk.writeUInt32BE(crc32(chunk, 4, data.length + 8), data.length + 8);
    return chunk;
  });
  return new Uint8Array(Buffer.concat([Buffer.from("\x89PNG\r\n\x1a\n", "latin1"), ...parts]));
}

export function pngHeader(
  width: number,
  height: number,
  [depth, colorType, interlace]: [number, number, number] = [8, 2, 0],
): PngChunk {
  const data = Buffer.alloc(13);
  data.writeUInt32BE(width, 0);
  data.writeUInt32BE(height, 4);
  data.set([depth, colorType, 0, 0, interlace], 8);
  return ["IHDR", data];
}

/** Grey noise, which no compression makes smaller: its size in bytes is about its pixels. */
export function noisePng(width: number, height: number, seed = 1): Uint8Array {
  const rows = new Uint8Array((width + 1) * height);
  let state = seed;
  for (let i = 0; i < rows.length; i += 1) {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    rows[i] = i % (width + 1) === 0 ? 0 : state >>> 24;
  }
  const pixels = deflateSync(rows, { level: 1 });
  return pngOf(pngHeader(width, height, [8, 0, 0]), ["IDAT", pixels], ["IEND", new Uint8Array()]);
}

export function pngUrl(bytes: Uint8Array): string {
  return `data:image/png;base64,${encodeBase64(bytes)}`;
}
