// The text of a binary Word file stands in pieces anywhere in its stream, some with one
// byte for each character and some with two. A table lists them in their order.

import { FileNumbers } from "./file-numbers";
import { flagsIn, flagsInShort } from "./text-properties";

const mostPieces = 100_000;
const propertyRecord = 1;
const pieceRecord = 2;
const oneByteCharacters = 0x4000_0000;

export type Piece = {
  characters: number;
  start: number; // in the stream "WordDocument"
  width: 1 | 2; // bytes of a character
  flags: number; // that the whole piece has
};

/** The pieces of the first `characters` of a file. Together they may still be too short. */
export function readPieces(table: Uint8Array, characters: number): Piece[] {
  const numbers = new FileNumbers(table, "Invalid Word text table.");
  const { properties, at } = readPropertyRecords(numbers);
  if (table.length - at < 5 || numbers.u8(at) !== pieceRecord)
    throw new Error("Unsupported Word text record.");
  const length = numbers.u32(at + 1);
  const count = (length - 4) / 12;
  const positions = at + 5;
  if (
    !Number.isInteger(count) ||
    count < 1 ||
    count > mostPieces ||
    positions + length > table.length
  )
    throw new Error("Invalid Word piece count.");

  const pieces: Piece[] = [];
  let read = 0;
  for (let i = 0; i < count && read < characters; i += 1) {
    const end = numbers.u32(positions + (i + 1) * 4);
    if (numbers.u32(positions + i * 4) !== read || end < read)
      throw new Error("Invalid Word character ordering.");
    const descriptor = positions + (count + 1) * 4 + i * 8;
    const place = numbers.u32(descriptor + 2);
    const offset = place % oneByteCharacters;
    const width = place & oneByteCharacters ? 1 : 2;
    const change = numbers.u16(descriptor + 6);
    pieces.push({
      characters: Math.min(end, characters) - read,
      start: width === 1 ? offset / 2 : offset,
      width,
      flags:
        change & 1 ? flagsIn(properties[change >> 1] ?? new Uint8Array()) : flagsInShort(change),
    });
    read = Math.min(end, characters);
  }
  return pieces;
}

/** Formatting that pieces refer to by its number. */
function readPropertyRecords(numbers: FileNumbers): { properties: Uint8Array[]; at: number } {
  const { bytes } = numbers;
  const properties: Uint8Array[] = [];
  let at = 0;
  while (bytes[at] === propertyRecord) {
    if (bytes.length - at < 3) throw new Error("Invalid Word property record.");
    const end = at + 3 + numbers.u16(at + 1);
    properties.push(bytes.subarray(at + 3, end));
    at = end;
  }
  return { properties, at };
}
