// Checks the pictures of documents. Pages hand the same document over again and
// again as new records, so the last pictures that passed are remembered by their
// data URL: comparing two texts is far cheaper than decoding one.

import { decodeBase64 } from "./base64";
import { checkPicture } from "./picture-info";

const localPicture = /^data:image\/(?:png|jpeg);base64,[A-Za-z0-9+/=]+$/;

/** As much as the pictures of a few large documents. */
const mostRemembered = 48 * 1024 * 1024; // characters

const sizes = new Map<string, number>(); // the longest unused first
let remembered = 0;

/** The bytes of the picture behind a data URL. Throws unless it is a PNG or JPEG within the limits. */
export function checkedPictureSize(src: unknown): number {
  const known = sizes.get(src as string);
  const size = known ?? checkNewPicture(src);
  if (known !== undefined) sizes.delete(src as string);
  else remembered += (src as string).length;
  sizes.set(src as string, size);
  forgetOldest();
  return size;
}

function checkNewPicture(src: unknown): number {
  if (typeof src !== "string" || !localPicture.test(src))
    throw new Error("Pictures must be local PNG or JPEG data.");
  const bytes = decodeBase64(src.slice(src.indexOf(",") + 1));
  checkPicture(bytes);
  return bytes.length;
}

function forgetOldest(): void {
  for (const src of sizes.keys()) {
    if (remembered <= mostRemembered) return;
    sizes.delete(src);
    remembered -= src.length;
  }
}
