// Writes a plain text as the smallest binary Word file that word processors open. They show
// nothing without the pages that give every character and paragraph its formatting, even
// where that is the default.

import { compoundRoot, compoundStream } from "../../../core/office/compound/compound-file";
import { writeCompound } from "../../../core/office/compound/write-compound";
import { structures, word97, wordSignature } from "./read-header";

const mostCharacters = 100_000;
const pageSize = 512;
const textStart = 2048; // in the stream "WordDocument", behind its header
const smallestStream = 4096;
const mostParagraphs = 29; // that a page has room for
const structuresInHeader = 93;

/** Offsets in the header. */
const header = {
  version: 2,
  language: 6,
  flags: 10,
  compatibleVersion: 12,
  textStart: 24,
  textEnd: 28,
  shortValues: 32, // their number
  longValues: 62, // their number
  streamSize: 64,
  characters: 76,
  structures: 152, // their number
  firstStructure: 154,
};

/** Has its pieces in a table, which stands in "1Table"; its characters may take two bytes. */
const usualFlags = 0x1204;
const templateFlag = 0x0001;

/** Takes paragraph ends, line breaks and page breaks as Word's text has them. */
export function writeLegacyWordText(text: string, { template = false } = {}): Uint8Array {
  if (text.length > mostCharacters || /[\0-\x08\x0e-\x1f]|\p{Surrogate}/u.test(text))
    throw new Error("Bounded well-formed passive text only");
  const whole = text.replace(/\r?\n/g, "\r").replace(/[^\r]$|^$/, "$&\r");
  if (whole.length > mostCharacters) throw new Error("Bounded text only");

  const groups = paragraphGroups(whole);
  const textEnd = textStart + 2 * whole.length;
  const characterPage = Math.ceil(textEnd / pageSize);
  const sections = (characterPage + 1 + groups.length) * pageSize;
  const table = new TableStream();
  table.add(structures.styles, noStyles());
  table.add(
    structures.sections,
    longs(0, whole.length),
    shorts(0),
    longs(sections),
    shorts(0),
    longs(0),
  );
  table.add(structures.characterPages, longs(textStart, textEnd, characterPage));
  table.add(
    structures.paragraphPages,
    longs(...groups.map(([start]) => start!), textEnd),
    longs(...groups.map((_, i) => characterPage + 1 + i)),
  );
  table.add(structures.fonts, fonts());
  table.add(structures.documentProperties, Buffer.alloc(500));
  table.add(
    structures.pieces,
    Buffer.of(2),
    longs(16, 0, whole.length),
    shorts(0),
    longs(textStart),
    shorts(0),
  );

  const document = Buffer.alloc(Math.max(smallestStream, sections + 2));
  writeHeader(document, table, whole.length, template);
  document.write(whole, textStart, "utf16le");
  writePage(document, characterPage, [textStart, textEnd]);
  groups.forEach((ends, i) => writePage(document, characterPage + 1 + i, ends));
  return writeCompound(
    compoundRoot([
      compoundStream("WordDocument", document),
      compoundStream("1Table", table.bytes()),
    ]),
  );
}

/** Where the paragraphs of each page begin in the stream, with the end of the last one. */
function paragraphGroups(text: string): number[][] {
  const starts = [0];
  for (let at = text.indexOf("\r"); at >= 0; at = text.indexOf("\r", at + 1)) starts.push(at + 1);
  const places = starts.map((at) => textStart + 2 * at);
  const groups: number[][] = [];
  for (let first = 0; first < places.length - 1; first += mostParagraphs)
    groups.push(places.slice(first, first + mostParagraphs + 1));
  return groups;
}

/** Runs with nothing but default properties, between the given places. */
function writePage(document: Buffer, page: number, places: readonly number[]): void {
  const start = page * pageSize;
  places.forEach((place, i) => document.writeUInt32LE(place, start + i * 4));
  document.writeUInt8(places.length - 1, start + pageSize - 1);
}

function writeHeader(document: Buffer, table: TableStream, characters: number, template: boolean) {
  document.writeUInt16LE(wordSignature, 0);
  document.writeUInt16LE(word97, header.version);
  document.writeUInt16LE(0x0409, header.language); // English
  document.writeUInt16LE(usualFlags | (template ? templateFlag : 0), header.flags);
  document.writeUInt16LE(0xbf, header.compatibleVersion);
  document.writeUInt32LE(textStart, header.textStart);
  document.writeUInt32LE(textStart + 2 * characters, header.textEnd);
  document.writeUInt16LE(14, header.shortValues);
  document.writeUInt16LE(22, header.longValues);
  document.writeUInt32LE(document.length, header.streamSize);
  document.writeUInt32LE(characters, header.characters);
  document.writeUInt16LE(structuresInHeader, header.structures);
  for (const { structure, start, length } of table.places) {
    document.writeUInt32LE(start, header.firstStructure + 8 * structure);
    document.writeUInt32LE(length, header.firstStructure + 8 * structure + 4);
  }
}

class TableStream {
  readonly places: { structure: number; start: number; length: number }[] = [];
  #bytes = Buffer.alloc(8);

  add(structure: number, ...parts: Buffer[]): void {
    const start = this.#bytes.length;
    this.#bytes = Buffer.concat([this.#bytes, ...parts]);
    this.places.push({ structure, start, length: this.#bytes.length - start });
  }

  bytes(): Uint8Array {
    return this.#bytes;
  }
}

/** The fifteen styles that every file has a place for, all empty. */
function noStyles(): Buffer {
  const styles = 15;
  return shorts(18, styles, 10, 1, 108, styles, 0, 0, 0, 0, ...new Array<number>(styles).fill(0));
}

/** A list of one font, with what programs need to find one like it. */
function fonts(): Buffer {
  const look = Buffer.of(2, 2, 6, 3, 5, 4, 5, 2, 3, 4);
  const scripts = longs(0x20007a87, 0x80000000, 0x00000008, 0, 0x000001ff, 0);
  const name = Buffer.from("Times New Roman\0", "utf16le");
  const font = Buffer.concat([Buffer.of(0x16), shorts(400), Buffer.of(0, 0), look, scripts, name]);
  return Buffer.concat([shorts(1, 0), Buffer.of(font.length), font]);
}

function shorts(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 2);
  values.forEach((value, i) => bytes.writeUInt16LE(value, i * 2));
  return bytes;
}

function longs(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  values.forEach((value, i) => bytes.writeUInt32LE(value, i * 4));
  return bytes;
}
