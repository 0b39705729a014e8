import type { Pictures } from "../../shell/shell";

/** Makes a picture fit into a square of `width` pixels, as PNG. It never grows. */
export async function renderPhoto(
  pictures: Pictures,
  bytes: Uint8Array,
  width = 1600,
): Promise<Uint8Array> {
  const photo = await pictures.scale(bytes, (size) => {
    const scale = Math.min(1, width / Math.max(size.width, size.height));
    return {
      width: Math.max(1, Math.round(size.width * scale)),
      height: Math.max(1, Math.round(size.height * scale)),
    };
  });
  if (!photo) throw new Error("This photo could not be decoded.");
  return photo;
}
