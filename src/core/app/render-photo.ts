import type { Pictures, PictureSize } from "../../shell/shell";

export type RenderedPhoto = {
  /** PNG */
  bytes: Uint8Array;
  /** Of the original as it is to be seen: the header of a phone's photo has it lying on its side. */
  size: PictureSize;
};

/** Makes a picture fit into a square of `width` pixels. It never grows. */
export async function renderPhoto(
  pictures: Pictures,
  photo: Uint8Array,
  width = 1600,
): Promise<RenderedPhoto> {
  let size: PictureSize | undefined;
  const bytes = await pictures.scale(photo, (original) => {
    size = original;
    const scale = Math.min(1, width / Math.max(size.width, size.height));
    return {
      width: Math.max(1, Math.round(size.width * scale)),
      height: Math.max(1, Math.round(size.height * scale)),
    };
  });
  if (!bytes || !size) throw new Error("This photo could not be decoded.");
  return { bytes, size };
}
