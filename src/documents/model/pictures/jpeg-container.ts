// Walks the markers of a JPEG file to the end of its image and gives the size
// that its frame states.

import { incompletePicture } from "./container-fault";
import type { CheckSize } from "./raster-container";

const mostMarkers = 10_000;

const endOfImage = 0xd9;
const startOfImage = 0xd8;
const startOfScan = 0xda;
const standalone = 0x01; // TEM, the one other marker without a length

type Frame = { width: number; height: number; components: Set<number> };

const isRestart = (code: number) => code >= 0xd0 && code <= 0xd7;

/** C0 to CF, but for the three that define tables. */
const isStartOfFrame = (code: number) =>
  code >= 0xc0 && code <= 0xcf && code !== 0xc4 && code !== 0xc8 && code !== 0xcc;

export function jpegSize(bytes: Uint8Array, checkSize: CheckSize) {
  let frame: Frame | undefined;
  let hasScan = false;
  let markers = 0;

  for (let at = 2; at < bytes.length;) {
    markers += 1;
    if (markers > mostMarkers || bytes[at] !== 0xff) incompletePicture();
    at = skipFill(bytes, at);
    const code = bytes[at];
    at += 1;

    if (code === endOfImage) {
      if (!frame || !hasScan) incompletePicture();
      return { width: frame.width, height: frame.height };
    }
    if (code === startOfImage || code === 0 || isRestart(code)) incompletePicture();
    if (code === standalone) continue;

    const length = at + 2 <= bytes.length ? uint16(bytes, at) : 0; // counts its own two bytes
    if (length < 2 || at + length > bytes.length) incompletePicture();
    const segment = bytes.subarray(at + 2, at + length);
    at += length;

    if (isStartOfFrame(code)) {
      if (frame) incompletePicture();
      frame = readFrame(segment, checkSize);
    } else if (code === startOfScan) {
      if (!frame || !isScanOf(frame, segment)) incompletePicture();
      hasScan = true;
      at = endOfScan(bytes, at);
    }
  }
  return incompletePicture();
}

/** From a 255 to the first byte after all that follow it. */
function skipFill(bytes: Uint8Array, at: number): number {
  while (bytes[at] === 0xff) at += 1;
  if (at >= bytes.length) incompletePicture();
  return at;
}

function readFrame(segment: Uint8Array, checkSize: CheckSize): Frame {
  if (segment.length < 6) incompletePicture();
  const precision = segment[0];
  const count = segment[5];
  const isKnown =
    [8, 12, 16].includes(precision) && count >= 1 && count <= 4 && segment.length === 6 + 3 * count;
  if (!isKnown) incompletePicture();
  const height = uint16(segment, 1);
  const width = uint16(segment, 3);
  checkSize(width, height);

  const components = new Set<number>();
  for (let at = 6; at < segment.length; at += 3) {
    const id = segment[at];
    const horizontal = segment[at + 1] >> 4;
    const vertical = segment[at + 1] & 15;
    const isSampling = (factor: number) => factor >= 1 && factor <= 4;
    if (components.has(id) || !isSampling(horizontal) || !isSampling(vertical)) incompletePicture();
    components.add(id);
  }
  return { width, height, components };
}

function isScanOf(frame: Frame, segment: Uint8Array): boolean {
  const count = segment[0] ?? 0;
  if (count < 1 || count > frame.components.size || segment.length !== 4 + 2 * count) return false;
  const ids = new Set<number>();
  for (let i = 0; i < count; i += 1) ids.add(segment[1 + 2 * i]);
  return ids.size === count && [...ids].every((id) => frame.components.has(id));
}

/**
 * The marker that ends a scan's compressed data. In between, a 255 that belongs
 * to the data is followed by 0, and restart markers may stand anywhere.
 */
function endOfScan(bytes: Uint8Array, at: number): number {
  for (;;) {
    const marker = bytes.indexOf(0xff, at);
    if (marker < 0) incompletePicture();
    const next = skipFill(bytes, marker);
    if (bytes[next] !== 0 && !isRestart(bytes[next])) return marker;
    at = next + 1;
  }
}

function uint16(bytes: Uint8Array, at: number): number {
  return bytes[at] * 256 + bytes[at + 1];
}
