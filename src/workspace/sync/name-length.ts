// Other computers take names that are too long for this one's disk. Windows counts letters and
// most other systems count bytes, of which a Russian letter has two and a Chinese one three.

/** In bytes. */
export const longestName = 255;
const mostBytes = 3; // of a UTF-16 unit

export function isTooLongHere(path: string): boolean {
  if (process.platform === "win32" || mostBytes * path.length <= longestName) return false;
  return path.split("/").some((name) => Buffer.byteLength(name) > longestName);
}
