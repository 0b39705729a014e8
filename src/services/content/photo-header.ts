import {
  defaultRasterLimits,
  rasterContainer,
} from "../../documents/model/pictures/raster-container";

/** Of a photo, a download and a file that is replaced by one, in bytes. */
export const largestFile = 20 * 1024 * 1024;

export const photoLimits = { ...defaultRasterLimits, maxBytes: largestFile };

type PhotoHeader = { width: number; height: number; mime: "image/png" | "image/jpeg" };

/** What a photo says about itself, once its container has proved to be whole. */
export function photoHeader(bytes: Uint8Array): PhotoHeader {
  if (bytes.length > largestFile) throw new Error("Choose a PNG or JPEG photo up to 20 MiB.");
  const { width, height, type } = rasterContainer(bytes, photoLimits);
  return { width, height, mime: type === "png" ? "image/png" : "image/jpeg" };
}
