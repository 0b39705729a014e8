// Reads what formulas refer to, and the formulas themselves, from an XLSB package.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { officeRelationships, relationshipTarget } from "../../../../core/office/relationships";
import { xlsbCells } from "../../xlsb/xlsb-cells";
import { xlsbRecordIds as ids, xlsbRecords } from "../../xlsb/xlsb-records";
import { tokens as tokenIds } from "../formula-tokens";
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

const workbookPart = "xl/workbook.bin";
const none = 0xffffffff; // in place of a worksheet or the length of a text
const builtIn = 0x20;
const category = 0x7fc0; // of a function; it tells nothing about the name
const longestText = 32_767;
const longestComment = 255;
const longestFormula = 16_384;

const linkKinds = new Map<number, BookLink["kind"]>([
  [ids.thisBook, "self"],
  [ids.sameSheet, "same"],
  [ids.otherBook, "other"],
  [ids.otherSource, "other"],
]);

export function readXlsbBook(files: OfficeFiles, sheets: readonly string[]): BinaryBook {
  const book: BinaryBook = { format: "XLSB", sheets, links: [], entries: [], names: [] };
  for (const { id, payload } of xlsbRecords(workbook(files))) {
    const kind = linkKinds.get(id);
    // Pushed in the order of the records, because sheet entries name a link by its position.
    if (kind) book.links.push({ kind, functions: [] });
    else if (id === ids.sheetTable) book.entries.push(...sheetEntries(payload, "XLSB"));
    else if (id === ids.name) book.names.push(nameEntry(payload));
    checkNames(book);
  }
  return book;
}

function workbook(files: OfficeFiles): Uint8Array {
  const part = files.get(workbookPart);
  if (!part) throw new Error("This package holds no workbook. The original file is unchanged.");
  return part;
}

function nameEntry(payload: Buffer): NameEntry {
  // Flags, shortcut, worksheet and the two lengths take 17 bytes; the reader checks the rest as it
  // goes.
  if (payload.length < 17) refuseBinaryNames();
  const reader = new ByteReader(payload);
  const flags = reader.uint32() & ~category;
  reader.byte(); // keyboard shortcut
  const sheet = reader.uint32();
  // Never undefined: only optional texts may be missing, and here `none` exceeds the longest
  // length and is refused.
  const name = text(reader, longestText)!;
  const { tokens, hasMore } = formula(reader);
  if (hasMore) refuseBinaryNames();
  const comment = text(reader, longestComment, true);
  return {
    ...(!(flags & builtIn) && { name }),
    flags,
    ...(sheet !== none && { sheet }),
    ...(comment !== undefined && { comment }),
    tokens,
  };
}

function text(reader: ByteReader, longest: number, isOptional = false): string | undefined {
  const length = reader.uint32();
  // Has to come before the limit, which `none` would exceed.
  if (isOptional && length === none) return undefined;
  if (length > longest) refuseBinaryNames();
  return reader.wideText(length);
}

/**
 * Reads two blocks, each behind its size in 32 bits: the tokens, then `more`, data kept beside
 * them. Definitions of names refuse any `more`, while cells of a shared formula need it for the
 * column of their first cell.
 */
function formula(reader: ByteReader) {
  const size = reader.uint32();
  if (size > longestFormula) refuseBinaryNames();
  const tokens = reader.bytes(size);
  const more = reader.bytes(reader.uint32());
  return { tokens, more, hasMore: more.length > 0 };
}

// --- Formulas of cells ------------------------------------------------------------

/** All formulas of the worksheets, those filled down with the cell that stores them. */
export function* xlsbFormulas(
  files: OfficeFiles,
  sheets: readonly string[],
): Generator<StoredFormula> {
  const parts = worksheetParts(files);
  // Sheets without a part are passed over, but their index still counts, so that `sheet` stays a
  // position in `sheets`.
  for (const [sheet, name] of sheets.entries()) {
    const part = parts.get(name);
    if (part) yield* worksheetFormulas(part, sheet);
  }
}

/** Charts have worksheets' names too, but no cells. */
function worksheetParts(files: OfficeFiles): Map<string, Uint8Array> {
  const relationships = officeRelationships(files, workbookPart);
  const parts = new Map<string, Uint8Array>();
  for (const { id, payload } of xlsbRecords(workbook(files))) {
    if (id !== ids.worksheet) continue;
    const reader = new ByteReader(payload, 8);
    const relationship = relationships.get(text(reader, longestText)!);
    const name = text(reader, longestText)!;
    // Checked before the type, so a missing or external relationship refuses the file for charts
    // too.
    if (!relationship || relationship.external || parts.has(name)) refuseBinaryNames();
    if (!relationship.type.endsWith("/worksheet")) continue;
    const part = files.get(relationshipTarget(workbookPart, relationship.target));
    parts.set(name, part ?? refuseBinaryNames());
  }
  return parts;
}

/**
 * Works in two steps, because the tokens of a filled-down formula come only after its first cell:
 * the loop collects cells and shared formulas, and the last line joins them through `home`.
 */
function worksheetFormulas(part: Uint8Array, sheet: number): StoredFormula[] {
  const formulas: (StoredFormula & { home: string })[] = [];
  const shared = new Map<string, Pick<StoredFormula, "tokens" | "hasMore" | "isShared">>();
  for (const { record, cell } of xlsbCells(part, { foreign: true })) {
    const { id, payload } = record;
    if (id === ids.sharedFormula) {
      // It follows its first cell, by which the others know it.
      const { tokens, hasMore } = formula(new ByteReader(payload, 16));
      // The first cell points at itself, so its `home` is also the key of the formula after it.
      shared.set(formulas.at(-1)?.home ?? "", { tokens, hasMore, isShared: true });
    } else if (cell && id >= ids.textResult && id <= ids.errorResult) {
      const { row, col } = cell;
      const { tokens, more, hasMore } = cellFormula(id, payload);
      // The row of the first cell stands behind the shared token, its column in `more`. A formula
      // filled down from C2 gives `1,2`, since both count from 0.
      const isElsewhere = tokens[0] === tokenIds.shared && more.length >= 4;
      const home = isElsewhere ? `${tokens.readUInt32LE(1)},${more.readUInt32LE(0)}` : "";
      formulas.push({ sheet, row, col, tokens, hasMore, home });
    }
  }
  // Shared tokens replace the cell's own, but `sheet`, `row` and `col` stay, as distances are
  // counted from each cell.
  return formulas.map(({ home, ...stored }) => ({ ...stored, ...shared.get(home) }));
}

function cellFormula(id: number, payload: Buffer) {
  const reader = new ByteReader(payload, 8);
  // The last result is skipped by its size: two bytes for each character of a text, 8 for a
  // number, 1 for a boolean or an error.
  if (id === ids.textResult) reader.bytes(2 * reader.uint32());
  else reader.bytes(id === ids.numberResult ? 8 : 1);
  reader.uint16(); // formula flags
  return formula(reader);
}
