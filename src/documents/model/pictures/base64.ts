// Base64 for code that runs in every process, fast enough for pictures.

const alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
const valueOf = new Uint8Array(128);
for (let i = 0; i < alphabet.length; i += 1) valueOf[alphabet.charCodeAt(i)] = i;
const codeOf = Uint8Array.from(alphabet, (letter) => letter.charCodeAt(0));
const padding = "=".charCodeAt(0);

/** Reads up to the first "=". The caller has checked the characters. */
export function decodeBase64(text: string): Uint8Array<ArrayBuffer> {
  const stop = text.indexOf("=");
  const length = stop < 0 ? text.length : stop;
  const bytes = new Uint8Array(Math.floor((length * 3) / 4));
  let at = 0;
  for (let i = 0; i < length; i += 4) {
    const four =
      (valueOf[text.charCodeAt(i)] << 18) |
      (valueAt(text, i + 1, length) << 12) |
      (valueAt(text, i + 2, length) << 6) |
      valueAt(text, i + 3, length);
    bytes[at++] = four >> 16; // writing past the end does nothing
    bytes[at++] = four >> 8;
    bytes[at++] = four;
  }
  return bytes;
}

function valueAt(text: string, at: number, length: number): number {
  return at < length ? valueOf[text.charCodeAt(at)] : 0;
}

export function encodeBase64(bytes: Uint8Array): string {
  const codes = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
  let at = 0;
  for (let i = 0; i < bytes.length; i += 3) {
    const three = (bytes[i] << 16) | ((bytes[i + 1] ?? 0) << 8) | (bytes[i + 2] ?? 0);
    codes[at++] = codeOf[three >> 18];
    codes[at++] = codeOf[(three >> 12) & 63];
    codes[at++] = i + 1 < bytes.length ? codeOf[(three >> 6) & 63] : padding;
    codes[at++] = i + 2 < bytes.length ? codeOf[three & 63] : padding;
  }
  return new TextDecoder().decode(codes);
}
