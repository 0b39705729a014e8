// Finds the main text of a binary Word file by the header of its stream "WordDocument".

import { FileNumbers } from "./file-numbers";

const mostCharacters = 1_000_000;
const mostValues = 1_000; // in each block of the header

/** Places in the header's list of what stands where in the table stream. */
export const structures = {
  styles: 1,
  sections: 6,
  characterPages: 12,
  paragraphPages: 13,
  fonts: 15,
  documentProperties: 31,
  pieces: 33,
};

export const wordSignature = 0xa5ec;
export const word97 = 0xc1;

export type WordHeader = {
  tableStream: "0Table" | "1Table";
  characters: number; // of the main text
  /** Where one of the structures stands in the table stream. */
  place(structure: number): { start: number; length: number };
};

export function readHeader(document: Uint8Array): WordHeader {
  const numbers = new FileNumbers(document, "Invalid Word document header.");
  if (numbers.u16(0) !== wordSignature || numbers.u16(2) < word97)
    throw new Error(
      "Use a Word 97 or later binary document. Earlier Word formats are not supported.",
    );
  const flags = numbers.u16(10);
  if (flags & 0x8100)
    throw new Error("Password-protected or obfuscated Word documents remain unchanged.");

  // Three blocks of 16-bit values, 32-bit values and places, each behind its length.
  const shortValues = numbers.u16(32);
  if (shortValues > mostValues) throw new Error("Invalid Word header.");
  const longValuesAt = 34 + shortValues * 2;
  const longValues = numbers.u16(longValuesAt);
  if (longValues < 4 || longValues > mostValues) throw new Error("Invalid Word header.");
  const characters = numbers.u32(longValuesAt + 2 + 3 * 4);
  if (characters > mostCharacters) throw new Error("Import up to one million text characters.");
  const placesAt = longValuesAt + 2 + longValues * 4;
  const places = numbers.u16(placesAt);
  if (places <= structures.pieces || places > mostValues)
    throw new Error("Unsupported Word piece table.");
  return {
    tableStream: flags & 0x0200 ? "1Table" : "0Table",
    characters,
    place(structure) {
      const at = placesAt + 2 + structure * 8;
      return { start: numbers.u32(at), length: numbers.u32(at + 4) };
    },
  };
}
