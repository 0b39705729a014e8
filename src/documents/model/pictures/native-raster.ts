// The second look at a picture that is about to be stored: after its container
// passed, the platform has to be able to decode it.

import {
  defaultRasterLimits,
  isWithinLimits,
  rasterContainer,
  type RasterLimits,
} from "./raster-container";

type Size = { width: number; height: number };

/** The platform's decoder. It gives nothing for a picture that it can't read. */
type DecodePicture = (bytes: Uint8Array) => Promise<Size | undefined>;

export async function validateNativeRaster(
  bytes: Uint8Array,
  limits: RasterLimits,
  decode: DecodePicture,
): Promise<Size> {
  rasterContainer(bytes, limits);
  const size = await decode(bytes);
  if (!size) throw new Error("This image could not be decoded. Your original files are unchanged.");
  if (!isWithinLimits(size.width, size.height, { ...defaultRasterLimits, ...limits }))
    throw new Error(
      "The decoded image exceeds the supported dimensions. Your original files are unchanged.",
    );
  return { width: size.width, height: size.height };
}
