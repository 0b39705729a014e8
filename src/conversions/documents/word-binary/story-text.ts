// Takes the main text out of a binary Word file: what a reader sees of it, without fields'
// codes, hidden text, and text that a tracked change has deleted.

import {
  findStream,
  allEntries,
  type CompoundStorage,
} from "../../../core/office/compound/compound-file";
import { isCompoundFile, readCompound } from "../../../core/office/compound/read-compound";
import { FileNumbers } from "./file-numbers";
import { readPieces, type Piece } from "./piece-table";
import { readHeader, structures } from "./read-header";
import { changesNotice, hiddenTextNotice } from "../converted-copy";
import {
  addedText,
  deletedText,
  hiddenText,
  innerCellEnd,
  inTable,
  rowEnd,
  textFlags,
} from "./text-properties";

const mebibyte = 1024 * 1024;
const smallestFile = 512; // bytes
const largestFile = 10 * mebibyte;
const largestStream = 8 * mebibyte;
const mostEntries = 2_000;
const deepestField = 32;

// In the header of every compound file.
const sectorShiftAt = 30;
const sectorCountsAt = [44, 64, 72];

const damaged = "This binary Word file is damaged or unsupported.";

const fieldStart = "\x13";
const fieldResult = "\x14";
const fieldEnd = "\x15";

/** The bytes that stand for other characters than those of the same number. */
const oneByteCharacters = new Map(
  [
    [0x82, "‚ƒ„…†‡ˆ‰Š‹Œ"],
    [0x91, "‘’“”•–—˜™š›œ"],
    [0x9f, "Ÿ"],
  ].flatMap(([first, characters]) =>
    [...(characters as string)].map((character, i) => [
      String.fromCharCode((first as number) + i),
      character,
    ]),
  ),
);

type StoryText = {
  text: string;
  notices: string[]; // what of it isn't shown as it is, in sentences for the user
};

/**
 * Paragraphs end with a carriage return. Vertical tabs are line breaks, form feeds page
 * breaks. Each row of a table is a paragraph, with tabs between its cells.
 */
export function legacyWordStoryText(bytes: Uint8Array): StoryText {
  const root = openFile(bytes);
  const document = readStream(root, "WordDocument", "This file has no Word document stream.");
  const header = readHeader(document);
  const table = readStream(root, header.tableStream, "The Word text table is missing.");
  const { start, length } = header.place(structures.pieces);
  if (length < 5 || start + length > table.length) throw new Error("Invalid Word text table.");
  const pieces = readPieces(table.subarray(start, start + length), header.characters);

  const texts = pieces.map((piece) => pieceText(document, piece));
  const whole = texts.join("");
  if (/\p{Surrogate}/u.test(whole)) throw new Error("Invalid Unicode in Word text.");
  if (whole.length !== header.characters) throw new Error("The Word main text is incomplete.");

  const flags = textFlags(document, table, header);
  const kept = texts.map((text, i) => {
    const next = flags[pieces[i + 1]?.start ?? -1] ?? 0;
    return shownText(text, pieces[i]!, flags, next);
  });
  const text = withoutFieldCodes(withAnnotatedWords(kept.join("")))
    .replace(/\t?\x07/g, "\r")
    .replace(/\t?\x06/g, "\v")
    .replaceAll("\x1e", "\u2011") // a hyphen that keeps its word on one line
    .replaceAll("\x1f", "\u00ad") // one that shows only where its word is divided
    .replace(/[\0-\x08\x0e-\x1f]/g, "");
  const isAny = (test: (flag: number) => boolean) =>
    pieces.some(
      (piece) =>
        test(piece.flags) ||
        flags.subarray(piece.start, piece.start + piece.characters * piece.width).some(test),
    );
  const notices = [
    ...(isAny((flag) => (flag & (hiddenText | deletedText)) === hiddenText)
      ? [hiddenTextNotice]
      : []),
    ...(isAny((flag) => (flag & (addedText | deletedText)) !== 0) ? [changesNotice] : []),
  ];
  return { text, notices };
}

function openFile(bytes: Uint8Array): CompoundStorage {
  if (bytes.length < smallestFile || bytes.length > largestFile || !isCompoundFile(bytes))
    throw new Error("Choose a Word 97–2003 binary DOC or DOT file up to 10 MiB.");
  const numbers = new FileNumbers(bytes, damaged);
  const sectorShift = numbers.u16(sectorShiftAt);
  if (sectorShift !== 9 && sectorShift !== 12)
    throw new Error("Invalid binary Office sector size.");
  if (sectorCountsAt.some((at) => numbers.u32(at) > bytes.length >> sectorShift))
    throw new Error("Invalid binary Office sector count.");

  const root = orDamaged(() => readCompound(bytes));
  let entries = 0;
  for (const { entry } of allEntries(root)) {
    entries += 1;
    if (entries > mostEntries || (entry.type === "stream" && entry.size > largestStream))
      throw new Error("This binary Word file exceeds the import limits.");
  }
  return root;
}

/** Only the streams that are needed are unpacked. */
function readStream(root: CompoundStorage, name: string, missing: string): Uint8Array {
  const stream = findStream(root, name);
  if (!stream) throw new Error(missing);
  return orDamaged(() => stream.read());
}

function orDamaged<Result>(read: () => Result): Result {
  try {
    return read();
  } catch {
    throw new Error(damaged);
  }
}

function pieceText(document: Uint8Array, { characters, start, width }: Piece): string {
  const end = start + characters * width;
  if (!Number.isInteger(start) || end > document.length)
    throw new Error("Word text extends outside its stream.");
  const bytes = Buffer.from(document.buffer, document.byteOffset + start, end - start);
  if (width === 2) return bytes.toString("utf16le");
  return bytes
    .toString("latin1")
    .replace(/[\x82-\x8c\x91-\x9c\x9f]/g, (byte) => oneByteCharacters.get(byte)!);
}

/**
 * Characters that nobody is meant to read become zeros, but for the marks of fields, which belong
 * together. In tables, cells end with a tab and rows with "\x07", those of inner tables with
 * "\x06". Paragraphs within a cell are its lines. `next` are the flags of the character behind.
 */
function shownText(text: string, piece: Piece, flags: Uint8Array, next: number): string {
  const { start, characters, width } = piece;
  const isPlain =
    piece.flags === 0 && flags.subarray(start, start + characters * width).every((flag) => !flag);
  if (isPlain) return text.replaceAll("\x07", "\t");
  return text.replace(/[^\x13-\x15]/g, (character, at: number) => {
    const flag = piece.flags | flags[start + at * width]!;
    if (flag & deletedText) return "\0";
    if (character === "\x07") return flag & rowEnd ? "\x07" : "\t";
    if (flag & hiddenText) {
      // What stands behind a hidden end goes on in its line, but a table never does.
      const after = at + 1 < characters ? flags[start + (at + 1) * width]! : next;
      return character === "\r" && !(flag & inTable) && after & inTable ? "\r" : "\0";
    }
    if (character !== "\r" || !(flag & inTable)) return character;
    if (flag & rowEnd) return "\x06";
    return flag & innerCellEnd ? "\t" : "\v";
  });
}

/**
 * A word with its reading above it, as in Japanese, has no result: it stands in the code of a
 * field, as in `EQ \o\ad(\s\up 9(reading),word)`.
 */
function withAnnotatedWords(text: string): string {
  return text.replace(
    /\x13([^\x13-\x15]*)\x15/g,
    (field, code: string) => annotatedWord.exec(code)?.[1] ?? field,
  );
}

const annotatedWord = /^ *EQ [^()]*\(\\s\\up *\d*\([^()]*\)[,;](.*)\) *$/is;

/** A field shows its result and not how it came about. */
function withoutFieldCodes(text: string): string {
  const showsResult: boolean[] = []; // of each open field, the innermost last
  let shown = "";
  for (const part of text.split(/([\x13-\x15])/)) {
    if (part === fieldStart) {
      if (showsResult.length === deepestField)
        throw new Error("Word fields are too deeply nested.");
      showsResult.push(false);
    } else if (part === fieldResult) {
      if (showsResult.length > 0) showsResult[showsResult.length - 1] = true;
    } else if (part === fieldEnd) showsResult.pop();
    else if (showsResult.every(Boolean)) shown += part;
  }
  if (showsResult.length > 0) throw new Error("The Word field structure is incomplete.");
  return shown;
}
