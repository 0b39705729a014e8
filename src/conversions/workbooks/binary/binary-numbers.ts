// Numbers as both binary formats store them, little-endian. What has no place in them is
// refused in the format's own name.

export type BinaryFormat = "XLS" | "XLSB";

const smallestNormal = 2 ** -1022;

/**
 * The format goes into the error messages and doesn't change the bytes.
 */
export function binaryNumbers(format: BinaryFormat) {
  return {
    uint16(value: number): Buffer {
      if (!isUnsigned(value, 0xffff)) throw new Error(`Invalid ${format} short integer.`);
      // The low byte comes first: 0x1234 is written as 34 12. The check above matters because the
      // mask would cut a larger number without a word.
      return Buffer.of(value & 0xff, value >> 8);
    },

    uint32(value: number): Buffer {
      if (!isUnsigned(value, 0xffffffff)) throw new Error(`Invalid ${format} integer.`);
      const bytes = Buffer.allocUnsafe(4);
      bytes.writeUInt32LE(value);
      return bytes;
    },

    double(value: number): Buffer {
      if (!Number.isFinite(value)) throw new Error(`${format} numbers must be finite.`);
      // Zero is let through; other numbers closer to it than 2 ** -1022 are refused rather than
      // rounded.
      if (value !== 0 && Math.abs(value) < smallestNormal)
        throw new Error(
          `${format} cannot represent subnormal numeric values. The original workbook is unchanged.`,
        );
      const bytes = Buffer.allocUnsafe(8);
      bytes.writeDoubleLE(value + 0); // -0 becomes 0
      return bytes;
    },
  };
}

function isUnsigned(value: number, most: number): boolean {
  return Number.isInteger(value) && value >= 0 && value <= most;
}
