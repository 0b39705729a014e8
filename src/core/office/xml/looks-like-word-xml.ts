import { encodingOf } from "./decode-xml-text";

/** Tells Word's XML files from others by a namespace near their start. Never throws. */
export function looksLikeWordXml(bytes: unknown): boolean {
  if (!(bytes instanceof Uint8Array)) return false;
  try {
    const decoder = new TextDecoder(encodingOf(bytes), { fatal: true });
    const start = decoder.decode(bytes.subarray(0, 4000), { stream: true });
    return start.includes("word/2003/wordml") || start.includes("office/2006/xmlPackage");
  } catch {
    return false;
  }
}
