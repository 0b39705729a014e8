// CRC-32 as PNG and ZIP use it, for code that runs in every process.

const table = new Uint32Array(256);
for (let byte = 0; byte < 256; byte += 1) {
  let value = byte;
  for (let bit = 0; bit < 8; bit += 1)
    value = value & 1 ? (value >>> 1) ^ 0xedb8_8320 : value >>> 1;
  table[byte] = value;
}

export function crc32(bytes: Uint8Array, start = 0, end = bytes.length): number {
  let value = -1;
  for (let at = start; at < end; at += 1) value = table[(value ^ bytes[at]) & 255] ^ (value >>> 8);
  return ~value >>> 0;
}
