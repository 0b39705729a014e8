/*
 * Pins the packed format from both sides. Fixed containers in hex show what packing must produce
 * byte for byte, and what unpacking must accept or refuse with a given sentence. Generated texts
 * then go through both functions and must come back unchanged.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import { compressVba, decompressVba } from "./compression";

/** Bytes in which hardly any three stand twice, so that there is little to copy. */
function unlike(length: number): Uint8Array {
  // The fixed start makes the bytes the same on each run. `Math.imul` keeps the product to 32
  // bits, and the typed array keeps the low eight of what is returned.
  let state = 1;
  return Uint8Array.from({ length }, () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
    return state >> 16;
  });
}

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString("hex");

// In the run, 02 marks the second token as a copy: after the plain 61, token 0x0004 means distance
// 1 and length 4 + 3 = 7, eight bytes in all.
test.each<[string, Uint8Array, string]>([
  ["one byte", Buffer.from("a"), "0101b00061"],
  // Without a copy first there is nothing to copy from; then the distance is 1.
  ["a run", Buffer.from("aaaaaaaa"), "0103b002610400"],
])("packs %s", (_, text, container) => {
  expect(hex(compressVba(text))).toBe(container);
  expect(decompressVba(Buffer.from(container, "hex"))).toEqual(new Uint8Array(text));
});

test("unpacks what other programs packed", () => {
  // Only unpacked, since another packer may choose other copies. Token 0x7000 comes after 9 bytes:
  // 4 bits of distance give 8, the length is 3. Token 0x3801 comes after 17, where the distance
  // has 5 bits: again 8, but the length is 4.
  const container =
    "012fb00023616161626364658266007061676869" +
    "6a013808616b6c00306d6e6f70067102700410727374757610777879" +
    "7a003c";
  expect(Buffer.from(decompressVba(Buffer.from(container, "hex"))).toString()).toBe(
    "#aaabcdefaaaaghijaaaaaklaaamnopqaaaaaaaaaaaarstuvwxyzaaa",
  );
});

test("bytes that don't shrink are kept as they are, in whole slices only", () => {
  // One full slice and one byte. The first is stored raw behind 0x3fff and takes 4,098 bytes after
  // the signature, so the next header stands at 4,099.
  const packed = compressVba(unlike(4097));
  expect(hex(packed.subarray(0, 3))).toBe("01ff3f");
  expect(hex(packed.subarray(4099, 4101))).toBe("01b0");
  // A slice of 3,700 bytes can't be stored raw, because a raw chunk must hold exactly 4,096.
  expect(() => compressVba(unlike(3700))).toThrow("without padding");
});

test("any text survives packing", () => {
  const piece = fc.constantFrom("Sub ", "End Sub\r\n", "x = x + 1", "é", " ".repeat(500), "\0");
  const text = fc.array(fc.oneof(piece, fc.string()), { minLength: 1, maxLength: 900 });
  fc.assert(
    fc.property(text, (pieces) => {
      // The leading quote keeps the text from being empty, which `compressVba` refuses.
      const bytes = Buffer.from(`'${pieces.join("")}`);
      expect(bytes.equals(decompressVba(compressVba(bytes)))).toBe(true);
    }),
  );
});

test.each([
  ["", "Invalid VBA compressed container."],
  ["0261", "Invalid VBA compressed container."],
  ["0101", "Truncated VBA chunk."],
  ["0101b000", "Invalid VBA chunk bounds."],
  ["0101a00061", "Invalid VBA chunk bounds."],
  ["0101300061", "Invalid uncompressed VBA chunk."],
  ["0101b00100", "Truncated VBA copy token."],
  ["0102b0010000", "Invalid VBA copy token."], // nothing to copy yet
  ["0103b002610010", "Invalid VBA copy token."], // from before the slice
  ["0103b00261ffff", "Invalid VBA copy token."],
])("refuses %s: %s", (container, sentence) => {
  expect(() => decompressVba(Buffer.from(container, "hex"))).toThrow(sentence);
});

test("a small container that unpacks without end stops at the limit", () => {
  const run = Buffer.from("03b00261fc0f", "hex"); // 4,096 times the same byte
  // 600 runs make 2,457,600 bytes, more than the default limit of 2,097,152. A limit of exactly
  // that size lets them through.
  const bomb = Buffer.concat([Buffer.of(1), ...Array<Buffer>(600).fill(run)]);
  expect(() => decompressVba(bomb)).toThrow("exceeds the decompression limit");
  expect(decompressVba(bomb, 600 * 4096)).toHaveLength(600 * 4096);
});
