// Base64 of many megabytes. It is written and read bit by bit: a text of it all would take as
// much memory again, and fresh memory costs more time than the work itself.

const step = 48 * 1024; // bytes; whole groups of three

const encodedLength = (length: number) => Math.ceil(length / 3) * 4;

/** The pieces as one, between two texts in plain ASCII. */
export function encodeBase64(
  pieces: readonly Uint8Array[],
  { before = "", after = "" } = {},
): Buffer {
  const length = pieces.reduce((sum, piece) => sum + piece.length, 0);
  const result = Buffer.allocUnsafe(before.length + encodedLength(length) + after.length);
  let end = result.write(before, 0, "latin1");
  const group = Buffer.allocUnsafe(step);
  let filled = 0;
  const flush = () => {
    end += result.write(group.toString("base64", 0, filled), end, "latin1");
    filled = 0;
  };
  for (const piece of pieces)
    for (let taken = 0; taken < piece.length;) {
      const next = piece.subarray(taken, taken + step - filled);
      group.set(next, filled);
      filled += next.length;
      taken += next.length;
      if (filled === step) flush();
    }
  flush();
  result.write(after, end, "latin1");
  return result;
}

/** Nothing where any other character stands. */
export function decodeBase64(encoded: Buffer): Buffer | undefined {
  const decoded = Buffer.allocUnsafe((encoded.length * 3) >> 2);
  const piece = encodedLength(step);
  let end = 0;
  for (let at = 0; at < encoded.length; at += piece) {
    const text = encoded.toString("latin1", at, at + piece);
    if (/[^A-Za-z0-9+/=]/.test(text)) return undefined;
    end += decoded.write(text, end, "base64");
  }
  return decoded.subarray(0, end);
}
