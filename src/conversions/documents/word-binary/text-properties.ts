// What the formatting of a binary Word file says of its text, as far as a plain text needs it:
// which words nobody is meant to read, and how paragraphs lie in tables. Without a look there,
// "12 days" would read "912 days", and a table would be one line.

import { FileNumbers } from "./file-numbers";
import { structures, type WordHeader } from "./read-header";
import { readStyles, type CharacterStyle } from "./styles";

/** Flags of the bytes in the stream "WordDocument". */
export const deletedText = 1; // by a tracked change
export const hiddenText = 2;
export const inTable = 4;
export const innerCellEnd = 8; // of a table within a cell, whose cells end as paragraphs do
export const rowEnd = 16;
export const addedText = 32; // by a tracked change

const flagOf = new Map([
  [0x0800, deletedText],
  [0x0801, addedText],
  [0x083c, hiddenText],
  [0x2416, inTable],
  [0x2417, rowEnd],
  [0x244b, innerCellEnd],
  [0x244c, rowEnd],
]);

/** The same where a piece has room for one property alone. */
const shortFlagOf = new Map([
  [0x41, deletedText],
  [0x42, addedText],
  [0x5c, hiddenText],
]);

const pageSize = 512;
const unreadable = "Invalid Word formatting.";

/** Bytes that a property's value takes, by the highest bits of its number. */
const valueSizes = [1, 1, 2, 4, 2, 2, undefined, 3]; // or the value begins with its length
const tableDefinition = 0xd608; // whose length takes two bytes

const characterStyleProperty = 0x4a30;
const deepestStyle = 20;

/** Whether a value switches its flag on. Some repeat the style, or say the opposite of it. */
function isOn(value: number | undefined, isInStyle: boolean): boolean {
  if (value === 0x80) return isInStyle;
  if (value === 0x81) return !isInStyle;
  return value === 1;
}

/** What the style with that number makes of a text with the flags `around`. */
type StyleFlags = (style: number, around: number) => number;

const noStyles: StyleFlags = (_style, around) => around;

/** What a list of properties makes of a text whose style has the flags `inStyle`. */
export function flagsIn(properties: Uint8Array, inStyle = 0, ofStyle = noStyles): number {
  let style = inStyle;
  let flags = inStyle;
  for (let at = 0; at + 2 < properties.length;) {
    const property = properties[at]! + properties[at + 1]! * 256;
    const value = properties.subarray(at + 2, at + 4);
    const flag = flagOf.get(property) ?? 0;
    flags = isOn(value[0], (style & flag) !== 0) ? flags | flag : flags & ~flag;
    if (property === characterStyleProperty)
      flags = style = ofStyle(value[0]! + (value[1] ?? 0) * 256, inStyle);
    at += 2 + valueSize(property, value);
  }
  return flags;
}

/** Each style is read once: thousands of paragraphs have the same. */
function flagsOfStyles(styles: ReadonlyMap<number, CharacterStyle>): StyleFlags {
  const known = new Map<string, number>();

  function read(number: number, around: number, depth = 0): number {
    const style = styles.get(number);
    if (!style || depth > deepestStyle) return around;
    return flagsIn(style.properties, read(style.base, around, depth + 1));
  }
  return (number, around) => {
    const key = `${number} ${around}`;
    const flags = known.get(key) ?? read(number, around);
    known.set(key, flags);
    return flags;
  };
}

function valueSize(property: number, [first = 0, second = 0]: Uint8Array): number {
  if (property === tableDefinition) return first + second * 256 + 1;
  return valueSizes[property >> 13] ?? 1 + first;
}

/** The same for a piece's own property: its number and value in one. */
export function flagsInShort(change: number): number {
  return isOn(change >> 8, false) ? (shortFlagOf.get((change >> 1) & 0x7f) ?? 0) : 0;
}

/**
 * The flags of each byte of the stream "WordDocument". None where the formatting can't be read:
 * the text is worth more.
 */
export function textFlags(document: Uint8Array, table: Uint8Array, header: WordHeader): Uint8Array {
  const flags = new Uint8Array(document.length);
  const structure = (name: keyof typeof structures) => {
    const { start, length } = header.place(structures[name]);
    return table.subarray(start, start + length);
  };
  const runs = (kind: PageKind) =>
    orNone(() => readPages(document, structure(kind.structure), kind)) ?? [];
  const characters = runs(characterPages);
  // What a style hides may be shown by the formatting of its characters.
  const styles = characters.length > 0 && orNone(() => readStyles(structure("styles")));
  const ofStyle = styles ? flagsOfStyles(styles) : noStyles;

  for (const { start, end, style, properties } of runs(paragraphPages))
    flags.fill(flagsIn(properties, ofStyle(style, 0)), start, end);
  for (const { start, end, properties } of characters) {
    const shown = flagsIn(properties, 0, ofStyle);
    const hidden = flagsIn(properties, hiddenText, ofStyle);
    for (let at = start; at < end; at += 1)
      flags[at] = (flags[at]! & ~hiddenText) | (flags[at]! & hiddenText ? hidden : shown);
  }
  return flags;
}

function orNone<Result>(read: () => Result): Result | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

type PageKind = {
  structure: keyof typeof structures; // its list
  entrySize: number; // bytes of the entry that tells where the properties of a run are
  propertiesAt(page: FileNumbers, at: number): PropertyPlace;
};

type PropertyPlace = {
  style: number; // of a paragraph
  start: number;
  length: number;
};

const defaults: PropertyPlace = { style: 0, start: 0, length: 0 };

const characterPages: PageKind = {
  structure: "characterPages",
  entrySize: 1,
  propertiesAt: (page, at) => ({ style: 0, start: at + 1, length: page.u8(at) }),
};

/** They begin with the number of a style, and tell their length in words. */
const paragraphPages: PageKind = {
  structure: "paragraphPages",
  entrySize: 13,
  propertiesAt(page, at) {
    const words = page.u8(at);
    return words > 0
      ? { style: page.u16(at + 1), start: at + 3, length: words * 2 - 3 }
      : { style: page.u16(at + 2), start: at + 4, length: page.u8(at + 1) * 2 - 2 };
  },
};

type Run = { start: number; end: number; style: number; properties: Uint8Array };

/** The pages list the runs of text in their order, each with its properties. */
function readPages(stream: Uint8Array, pageList: Uint8Array, kind: PageKind): Run[] {
  const document = new FileNumbers(stream, unreadable);
  const list = new FileNumbers(pageList, unreadable);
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
      const place = at === 0 ? defaults : kind.propertiesAt(document, page + at);
      found.push({
        start,
        end: Math.min(end, stream.length),
        style: place.style,
        properties: stream.subarray(place.start, place.start + place.length),
      });
    }
  }
  return found;
}
