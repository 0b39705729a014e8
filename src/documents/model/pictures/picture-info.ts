// What counts as a picture in a document, and its address as data.

import { encodeBase64 } from "./base64";
import { rasterContainer, type RasterInfo } from "./raster-container";

const pictureLimits = {
  maxBytes: 2 * 1024 * 1024,
  maxDimension: 8_000,
  maxPixels: 8_000_000,
};

type PictureInfo = RasterInfo & { src: string };

/** The picture with the data URL that a document keeps. */
export function pictureInfo(bytes: Uint8Array): PictureInfo {
  const info = checkPicture(bytes);
  const media = info.type === "png" ? "image/png" : "image/jpeg";
  return { ...info, src: `data:${media};base64,${encodeBase64(bytes)}` };
}

export function checkPicture(bytes: Uint8Array): RasterInfo {
  if (bytes.length > pictureLimits.maxBytes)
    throw new Error("Choose a PNG or JPEG picture up to 2 MiB.");
  return rasterContainer(bytes, pictureLimits);
}
