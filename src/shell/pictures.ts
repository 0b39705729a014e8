// Decodes and scales pictures. The decoder is loaded with the first picture: a
// start without one doesn't pay for it.

import type { PictureLimits, Pictures, PictureSize } from "./shell";

const usualLimits: PictureLimits = { pixels: 100_000_000 };
const jpegQualities = [90, 75, 50]; // the first that fits

export const pictures: Pictures = {
  async size(bytes, limits = usualLimits) {
    return (await decode(bytes, limits))?.size;
  },

  async scale(bytes, newSize, limits = usualLimits) {
    const picture = await decode(bytes, limits);
    if (!picture) return undefined;
    const { width, height } = newSize(picture.size);
    const png = picture.pixels.resize(width, height, { fit: "fill" }).png({ compressionLevel: 6 });
    return new Uint8Array(await png.toBuffer());
  },

  async upright(bytes, maxBytes) {
    const { default: sharp } = await import("sharp");
    const { format, orientation = 1 } = await sharp(bytes).metadata();
    if (format !== "jpeg" || orientation === 1) return undefined;
    const photo = sharp(bytes).autoOrient().keepIccProfile();
    for (const quality of jpegQualities) {
      const jpeg = await photo.clone().jpeg({ quality }).toBuffer();
      if (jpeg.length <= maxBytes) return new Uint8Array(jpeg);
    }
    return undefined;
  },
};

async function decode(bytes: Uint8Array, limits: PictureLimits) {
  const { default: sharp } = await import("sharp");
  try {
    const { data, info } = await sharp(bytes, {
      limitInputPixels: limits.pixels,
      failOn: "truncated",
      sequentialRead: true,
    })
      .autoOrient()
      .raw()
      .toBuffer({ resolveWithObject: true });
    const size: PictureSize = { width: info.width, height: info.height };
    return { size, pixels: sharp(data, { raw: { ...size, channels: info.channels } }) };
  } catch {
    return undefined; // the decoder has no other word for damaged, foreign and too large
  }
}
