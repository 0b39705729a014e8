// Walks the chunks of a PNG file to its very end and gives the size it states.

import { incompletePicture } from "./container-fault";
import { crc32 } from "./crc32";
import type { CheckSize } from "./raster-container";

const mostChunks = 10_000;

/** The bit depths that each colour type may have. */
const depthsOfColorType = new Map([
  [0, [1, 2, 4, 8, 16]], // grey
  [2, [8, 16]], // red, green, blue
  [3, [1, 2, 4, 8]], // palette
  [4, [8, 16]], // grey and alpha
  [6, [8, 16]], // red, green, blue, alpha
]);
const palette = 3;

type Header = { width: number; height: number; depth: number; colorType: number };

export function pngSize(bytes: Uint8Array, checkSize: CheckSize) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const header = readHeader(bytes, view, checkSize);
  walkChunks(bytes, view, header);
  return { width: header.width, height: header.height };
}

function readHeader(bytes: Uint8Array, view: DataView, checkSize: CheckSize): Header {
  if (bytes.length < 33 || view.getUint32(8) !== 13 || chunkType(bytes, 12) !== "IHDR")
    incompletePicture();
  const width = view.getUint32(16);
  const height = view.getUint32(20);
  checkSize(width, height);

  const [depth, colorType, compression, filter, interlace] = bytes.subarray(24, 29);
  const isKnown =
    depthsOfColorType.get(colorType)?.includes(depth) &&
    compression === 0 &&
    filter === 0 &&
    interlace <= 1;
  if (!isKnown) incompletePicture();
  return { width, height, depth, colorType };
}

function walkChunks(bytes: Uint8Array, view: DataView, header: Header): void {
  let chunks = 0;
  let hasPalette = false;
  let pixels: "none" | "running" | "over" = "none"; // IDAT chunks follow one another
  let pixelBytes = 0;

  for (let at = 8; at + 12 <= bytes.length;) {
    const length = view.getUint32(at);
    const end = at + 12 + length;
    chunks += 1;
    if (chunks > mostChunks || length > 0x7fff_ffff || end > bytes.length) incompletePicture();
    const type = chunkType(bytes, at + 4);
    if (!/^[A-Za-z]{4}$/.test(type)) incompletePicture();
    if (crc32(bytes, at + 4, end - 4) !== view.getUint32(end - 4)) incompletePicture();
    if ((type === "IHDR") !== (chunks === 1)) incompletePicture();

    if (type === "PLTE") {
      if (hasPalette || pixels !== "none" || !isPalette(length, header)) incompletePicture();
      hasPalette = true;
    } else if (type === "IDAT") {
      if (pixels === "over" || (header.colorType === palette && !hasPalette)) incompletePicture();
      pixels = "running";
      pixelBytes += length;
    } else if (type === "IEND") {
      if (length === 0 && pixelBytes > 0 && end === bytes.length) return;
      incompletePicture();
    } else if (type !== "IHDR") {
      // A capital letter marks a chunk that a reader has to understand.
      if (type[0] < "a") incompletePicture();
      if (pixels === "running") pixels = "over";
    }
    at = end;
  }
  incompletePicture();
}

function isPalette(length: number, { colorType, depth }: Header): boolean {
  if (colorType === 0 || colorType === 4) return false;
  const mostColors = colorType === palette ? 2 ** depth : 256;
  return length >= 3 && length % 3 === 0 && length <= mostColors * 3;
}

function chunkType(bytes: Uint8Array, at: number): string {
  return String.fromCharCode(bytes[at], bytes[at + 1], bytes[at + 2], bytes[at + 3]);
}
