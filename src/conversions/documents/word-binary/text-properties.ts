// What the formatting of a binary Word file says of its text, as far as a plain text needs it:
// which words nobody is meant to read, and how paragraphs lie in tables. Without a look there,
// "12 days" would read "912 days", and a table would be one line.

import { FileNumbers } from "./file-numbers";
import { structures, type WordHeader } from "./read-header";

/** Flags of the bytes in the stream "WordDocument". */
export const deletedText = 1; // by a tracked change
export const hiddenText = 2;
export const inTable = 4;
export const innerCellEnd = 8; // of a table within a cell, whose cells end as paragraphs do
export const rowEnd = 16;

const flagOf = new Map([
  [0x0800, deletedText],
  [0x083c, hiddenText],
  [0x2416, inTable],
  [0x2417, rowEnd],
  [0x244b, innerCellEnd],
  [0x244c, rowEnd],
]);

/** The same where a piece has room for one property alone. */
const shortFlagOf = new Map([
  [0x41, deletedText],
  [0x5c, hiddenText],
]);

const pageSize = 512;
const unreadable = "Invalid Word formatting.";

/** Bytes that a property's value takes, by the highest bits of its number. */
const valueSizes = [1, 1, 2, 4, 2, 2, undefined, 3]; // or the value begins with its length
const tableDefinition = 0xd608; // whose length takes two bytes

/** On is 1. Older programs write 0x81 for the opposite of the style, which has none of these. */
const isOn = (value: number | undefined) => value === 1 || value === 0x81;

/** What a list of properties says of its text. */
export function flagsIn(properties: Uint8Array): number {
  let flags = 0;
  for (let at = 0; at + 2 < properties.length;) {
    const property = properties[at]! + properties[at + 1]! * 256;
    const flag = flagOf.get(property) ?? 0;
    flags = isOn(properties[at + 2]) ? flags | flag : flags & ~flag;
    at += 2 + valueSize(property, properties.subarray(at + 2, at + 4));
  }
  return flags;
}

function valueSize(property: number, [first = 0, second = 0]: Uint8Array): number {
  if (property === tableDefinition) return first + second * 256 + 1;
  return valueSizes[property >> 13] ?? 1 + first;
}

/** The same for a piece's own property: its number and value in one. */
export function flagsInShort(change: number): number {
  return isOn(change >> 8) ? (shortFlagOf.get((change >> 1) & 0x7f) ?? 0) : 0;
}

/**
 * The flags of each byte of the stream "WordDocument". None where the formatting can't be read:
 * the text is worth more.
 */
export function textFlags(document: Uint8Array, table: Uint8Array, header: WordHeader): Uint8Array {
  const flags = new Uint8Array(document.length);
  const numbers = new FileNumbers(document, unreadable);
  for (const kind of [characterPages, paragraphPages]) {
    const { start, length } = header.place(kind.structure);
    const list = new FileNumbers(table.subarray(start, start + length), unreadable);
    try {
      const runs = readPages(numbers, list, kind);
      for (const { start, end, properties } of runs) {
        const said = flagsIn(properties);
        if (said) for (let at = start; at < end; at += 1) flags[at]! |= said;
      }
    } catch {
      continue;
    }
  }
  return flags;
}

type PageKind = {
  structure: number; // the place of its list in the header
  entrySize: number; // bytes of the entry that tells where the properties of a run are
  propertiesAt(page: FileNumbers, at: number): { start: number; length: number };
};

const characterPages: PageKind = {
  structure: structures.characterPages,
  entrySize: 1,
  propertiesAt: (page, at) => ({ start: at + 1, length: page.u8(at) }),
};

/** They begin with the number of a style, and tell their length in words. */
const paragraphPages: PageKind = {
  structure: structures.paragraphPages,
  entrySize: 13,
  propertiesAt(page, at) {
    const words = page.u8(at);
    return words > 0
      ? { start: at + 3, length: words * 2 - 3 }
      : { start: at + 4, length: page.u8(at + 1) * 2 - 2 };
  },
};

type Run = { start: number; end: number; properties: Uint8Array };

/** The pages list the runs of text in their order, each with its properties. */
function readPages(document: FileNumbers, list: FileNumbers, kind: PageKind): Run[] {
  const found: Run[] = [];
  const pages = Math.floor((list.bytes.length - 4) / 8);
  let end = 0;
  for (let i = 0; i < pages; i += 1) {
    const page = (list.u32((pages + 1 + i) * 4) & 0x3f_ffff) * pageSize;
    const runs = document.u8(page + pageSize - 1);
    for (let run = 0; run < runs; run += 1) {
      const start = document.u32(page + run * 4);
      if (start < end) throw new Error(unreadable);
      end = document.u32(page + (run + 1) * 4);
      if (end <= start) throw new Error(unreadable);
      const at = document.u8(page + (runs + 1) * 4 + run * kind.entrySize) * 2;
      if (at === 0) continue;
      const place = kind.propertiesAt(document, page + at);
      const properties = document.bytes.subarray(place.start, place.start + place.length);
      found.push({ start, end: Math.min(end, document.bytes.length), properties });
    }
  }
  return found;
}
