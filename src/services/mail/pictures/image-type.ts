// What a picture is, by its first bytes. Whatever its server calls it doesn't count.

export type ImageType = "png" | "jpeg" | "gif" | "webp" | "avif";

/** The bytes as Latin-1, each at its place. */
const beginnings: [ImageType, RegExp][] = [
  ["png", /^\x89PNG\r\n\x1a\n/],
  ["jpeg", /^\xff\xd8\xff/],
  ["gif", /^GIF8[79]a/],
  ["webp", /^RIFF[^]{4}WEBP/],
  ["avif", /^[^]{4}ftypavi[fs]/],
];

export function imageType(bytes: Buffer): ImageType | undefined {
  const beginning = bytes.toString("latin1", 0, 12);
  return beginnings.find(([, pattern]) => pattern.test(beginning))?.[0];
}
