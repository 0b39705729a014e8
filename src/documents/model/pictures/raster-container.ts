// Checks that bytes are a complete PNG or JPEG picture within given limits, from
// its container alone: no pixel is decoded, so a hostile file costs no more than
// one look at its bytes.

import { incompletePicture } from "./container-fault";
import { jpegSize } from "./jpeg-container";
import { pngSize } from "./png-container";

export type RasterLimits = {
  maxBytes?: number;
  maxDimension?: number; // pixels, either side
  maxPixels?: number;
};

export type RasterInfo = {
  width: number; // pixels, as the header states them
  height: number;
  type: "png" | "jpg";
};

/** Refuses a picture as soon as its header tells a size that is too large. */
export type CheckSize = (width: number, height: number) => void;

export const defaultRasterLimits = {
  maxBytes: 20 * 1024 * 1024,
  maxDimension: 16_000,
  maxPixels: 32_000_000,
};

export function rasterContainer(bytes: unknown, limits: RasterLimits = {}): RasterInfo {
  const { maxBytes, maxDimension, maxPixels } = { ...defaultRasterLimits, ...limits };
  if (!(bytes instanceof Uint8Array) || bytes.length > maxBytes)
    throw new Error("Choose a PNG or JPEG image within the supported size limit.");

  const checkSize: CheckSize = (width, height) => {
    if (!isWithinLimits(width, height, { maxDimension, maxPixels }))
      throw new Error(
        `Choose a readable PNG or JPEG image up to ${maxPixels / 1_000_000} megapixels.`,
      );
  };
  if (pngSignature.every((byte, i) => bytes[i] === byte))
    return { ...pngSize(bytes, checkSize), type: "png" };
  if (bytes.length >= 4 && bytes[0] === 0xff && bytes[1] === 0xd8)
    return { ...jpegSize(bytes, checkSize), type: "jpg" };
  return incompletePicture();
}

const pngSignature = [137, 80, 78, 71, 13, 10, 26, 10];

export function isWithinLimits(
  width: number,
  height: number,
  { maxDimension, maxPixels }: { maxDimension: number; maxPixels: number },
): boolean {
  const smaller = Math.min(width, height);
  const larger = Math.max(width, height);
  return smaller > 0 && larger <= maxDimension && width * height <= maxPixels;
}
