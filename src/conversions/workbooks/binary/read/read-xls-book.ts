// Reads what formulas refer to, and the formulas themselves, from the records of an XLS
// workbook.

import { currentVersion, xlsRecordIds as ids, xlsRecords } from "../../xls/xls-records";
import { passiveAddins } from "../formula-tokens";
import {
  checkNames,
  refuseBinaryNames,
  type BinaryBook,
  type BookLink,
  type NameEntry,
  type StoredFormula,
} from "./binary-book";
import { ByteReader } from "./byte-reader";
import { sheetEntries } from "./sheet-entries";

const longestComment = 255;
const builtIn = 0x0020;
const category = 0x0fc0; // of a function; it tells nothing about the name

type XlsBook = BinaryBook & {
  /** The index of each worksheet among `sheets`, by where its records begin. */
  starts: ReadonlyMap<number, number>;
};

/** Nothing for workbooks from before 1997. */
export function readXlsBook(stream: Uint8Array): XlsBook | undefined {
  const sheets: string[] = [];
  const starts = new Map<number, number>();
  const book: XlsBook = { format: "XLS", sheets, starts, links: [], entries: [], names: [] };
  for (const { id, payload } of xlsRecords(stream)) {
    switch (id) {
      case ids.start:
        if (payload.length < 4 || payload.readUInt16LE(0) !== currentVersion) return undefined;
        break;
      case ids.endOfStream:
        return book;
      case ids.worksheet: {
        const reader = new ByteReader(payload);
        // Says where the sheet's own records begin. `xlsFormulas` compares it with the `start` of
        // each record to know which sheet it is in.
        starts.set(reader.uint32(), sheets.length);
        reader.uint16(); // kind, and whether it is hidden
        sheets.push(reader.text(reader.byte(), reader.byte() & 1));
        break;
      }
      case ids.book:
        book.links.push(bookLink(payload));
        break;
      case ids.outsideName: {
        // These records carry no link of their own; they belong to the last book record read.
        const link = book.links.at(-1);
        if (link?.kind === "addin") link.functions.push(addinFunction(payload));
        break;
      }
      case ids.sheetTable:
        book.entries.push(...sheetEntries(payload, "XLS"));
        break;
      case ids.name:
        book.names.push(nameEntry(payload));
        break;
      case ids.nameComment:
        addComment(book.names, payload);
    }
    // Runs after each record, not just at the end, so the rest isn't read once it refuses the
    // book.
    checkNames(book);
  }
  return book;
}

const sameSheet = Buffer.of(0, 0, 1, 0, 0, 0);

/**
 * Kinds are told apart by the number at offset 2, `same` by all six bytes. Whatever matches none
 * of them counts as `other`, so nothing is refused here but a record too short for the number.
 */
function bookLink(payload: Buffer): BookLink {
  if (payload.length < 4) refuseBinaryNames();
  const mark = payload.readUInt16LE(2);
  const kind =
    mark === 0x0401
      ? "self"
      : mark === 0x3a01
        ? "addin"
        : payload.equals(sameSheet)
          ? "same"
          : "other";
  return { kind, functions: [] };
}

const deletedReference = Buffer.of(2, 0, 0x1c, 0x17); // #REF!

function addinFunction(payload: Buffer): string {
  const reader = new ByteReader(payload);
  const isPlain = reader.bytes(6).every((byte) => byte === 0);
  const name = reader.text(reader.byte(), reader.byte());
  const isPassive = passiveAddins.has(name);
  // After the name exactly four bytes may follow: a size of 2, the token for errors and its code.
  if (!isPlain || !isPassive || !reader.bytes(reader.left).equals(deletedReference))
    refuseBinaryNames();
  return name;
}

function nameEntry(payload: Buffer): NameEntry {
  // 14 fixed bytes and the width of the name's text, which is read at offset 14.
  if (payload.length < 15) refuseBinaryNames();
  const flags = payload.readUInt16LE(0);
  // Counts from 1, and 0 means the whole workbook: scope 3 gives sheet 2.
  const scope = payload.readUInt16LE(8);
  const reader = new ByteReader(payload, 14);
  const name = reader.text(payload[3]!, reader.byte());
  const tokens = reader.bytes(payload.readUInt16LE(4));
  // A built-in name still gets an entry, just without its text, because formulas refer to names by
  // their position in the list.
  return {
    ...(!(flags & builtIn) && { name }),
    flags: flags & ~category,
    ...(scope > 0 && { sheet: scope - 1 }),
    tokens,
  };
}

/** Comments follow their names at once, or all names. */
function addComment(names: readonly NameEntry[], payload: Buffer) {
  const reader = new ByteReader(payload);
  const isNamed = reader.uint16() === ids.nameComment;
  const isPlain = reader.bytes(10).every((byte) => byte === 0);
  const [nameLength, commentLength] = [reader.uint16(), reader.uint16()];
  const name = reader.text(nameLength, reader.byte());
  const comment = reader.text(commentLength, reader.byte());
  const isValid = isNamed && isPlain && commentLength <= longestComment && reader.left === 0;
  // The same text can be defined for several worksheets, so the last one read so far takes the
  // comment. Built-in names have no text here and are never found.
  const entry = names.findLast((each) => each.name === name);
  if (!isValid || !entry) refuseBinaryNames();
  entry.comment = comment;
}

// --- Formulas of cells ------------------------------------------------------------

/** All formulas of the worksheets. Charts between them have none. */
export function* xlsFormulas(stream: Uint8Array, { starts }: XlsBook): Generator<StoredFormula> {
  let sheet: number | undefined;
  let depth = 0; // charts stand within worksheets
  // One outermost stream holds the workbook's records and one more each sheet's, so three entries
  // in `starts` make four ends to count.
  let left = 1 + starts.size; // anything may follow the last worksheet
  for (const { id, start, payload } of xlsRecords(stream, { unlimited: true })) {
    // Changes only where a listed sheet begins; a chart's records inside a worksheet keep its
    // index.
    sheet = starts.get(start) ?? sheet;
    if (id === ids.start) depth += 1;
    // The order counts: `depth` falls at each end, `left` only at the ends that bring it to 0.
    if (id === ids.endOfStream && --depth === 0 && --left === 0) return;
    if (id !== ids.formula || sheet === undefined) continue;
    const reader = new ByteReader(payload);
    const [row, col] = [reader.uint16(), reader.uint16()];
    reader.bytes(16); // format, result and flags
    const tokens = reader.bytes(reader.uint16());
    yield { sheet, row, col, tokens, hasMore: reader.left > 0 };
  }
}
