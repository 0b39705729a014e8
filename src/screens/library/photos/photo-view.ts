// How large a photo is drawn, and on how much room, once it is turned and zoomed.

export type Size = { width: number; height: number };

const border = 24; // px of the area that stay free
const usualLength = 420; // px, of the longer side until the area is measured

/** A photo is never drawn larger than it is, unless the user zooms. */
export function drawnPhoto(
  photo: Size,
  { area, rotation, zoom }: { area: Size | undefined; rotation: number; zoom: number },
): { image: Size; stage: Size } {
  const box = rotation % 180 === 0 ? photo : { width: photo.height, height: photo.width };
  const fit = area
    ? Math.min((area.width - border) / box.width, (area.height - border) / box.height)
    : usualLength / Math.max(photo.width, photo.height);
  const scale = Math.min(1, fit) * zoom;
  return { image: scaled(photo, scale), stage: scaled(box, scale) };
}

export const isMeasured = ({ width, height }: Size) => width > border && height > border;

const scaled = ({ width, height }: Size, scale: number): Size => ({
  width: width * scale,
  height: height * scale,
});
