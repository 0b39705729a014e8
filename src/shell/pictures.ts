// Decodes and scales pictures. The decoder is loaded with the first picture: a
// start without one doesn't pay for it.

import type { PictureLimits, Pictures, PictureSize } from "./shell";

const usualLimits: PictureLimits = { pixels: 100_000_000 };
const jpegQualities = [90, 75, 50]; // the first that fits

export const pictures: Pictures = {
  /** Damage may stand anywhere, so all of it is read, but a large photo never fills the memory. */
  async size(bytes, limits) {
    let size: PictureSize | undefined;
    const dot = { width: 1, height: 1 };
    const drawn = await pictures.scale(bytes, (original) => ((size = original), dot), limits);
    return drawn && size;
  },

  async scale(bytes, newSize, limits = usualLimits) {
    const picture = await opened(bytes, limits);
    // Of a large photo the decoder reads only as many pixels as the small one needs.
    const { autoOrient: size } = (await unlessDamaged(picture.metadata())) ?? {};
    if (!size) return undefined;
    const { width, height } = newSize(size);
    // It is looked at and forgotten: a tenth less memory isn't worth a third more time.
    const png = picture.resize(width, height, { fit: "fill" }).png({ compressionLevel: 1 });
    const scaled = await unlessDamaged(png.toBuffer());
    return scaled && new Uint8Array(scaled);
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

async function opened(bytes: Uint8Array, { pixels }: PictureLimits) {
  const { default: sharp } = await import("sharp");
  const options = { limitInputPixels: pixels, failOn: "truncated", sequentialRead: true } as const;
  return sharp(bytes, options).autoOrient();
}

/** The decoder has no other word than failure for damaged, foreign and too large. */
function unlessDamaged<Result>(work: Promise<Result>): Promise<Result | undefined> {
  return work.catch(() => undefined);
}
