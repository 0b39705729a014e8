// dBASE tables: records of fixed length, whose fields have a name and a type. The names are
// the headings of the worksheet, and each column has values of one kind.

import { isUtf8 } from "node:buffer";
import { strictWorksheetDate } from "../../../core/model/strict-worksheet-date";
import { cellName } from "../../../formula/cell-address";
import { dateParts2 } from "../../../workbook/fill/series-dates";
import { formatFromCode, isDateNumberFormat } from "../../../workbook/formats/number-format";
import { addCell, emptySheet } from "../cells/add-cell";
import { usedRange } from "../cells/used-range";
import { decodeCodePage } from "../grid-library/spreadsheet-library";
import type { GridCell, GridSheet } from "../grid-workbook";
import { failIncomplete, failOverCell, westernText } from "./table-text";

const descriptor = 32; // bytes, of the table and of each field
const endOfHeader = 0x0d;
const westernWindows = 0x57; // the code page mark of what we write

type Field = { name: string; type: string; offset: number; length: number };

// --- Reading ------------------------------------------------------------------

/** dBASE III and IV, and FoxPro, which share their layout. */
const versions = new Set([0x03, 0x30, 0x31, 0x32, 0x43, 0x63, 0x83, 0x8b, 0xcb, 0xe5, 0xf5, 0xfb]);

export function readDbf(bytes: Uint8Array): GridSheet {
  const table = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  if (table.length < descriptor) failIncomplete("dBASE");
  if (!versions.has(table[0]!))
    throw new Error("This version of dBASE is not supported. The original file is unchanged.");
  const count = table.readUInt32LE(4);
  const start = table.readUInt16LE(8);
  const length = table.readUInt16LE(10);
  const fields = readFields(table.subarray(0, start));
  const used = fields.reduce((end, field) => Math.max(end, field.offset + field.length), 1);
  const isCut = fields.some((field) => field.length < (binaryLengths.get(field.type) ?? 0));
  if (isCut || used > length || start + count * length > table.length) failIncomplete("dBASE");

  const records: Buffer[] = [];
  for (let at = start; at < start + count * length; at += length) {
    if (table[at] === deleted) continue;
    records.push(table.subarray(at, at + length));
    if (records.length > mostRecords) throw new Error("This import exceeds 20,000 rows per sheet.");
  }
  const decode = textDecoder(table[29]!, fields, records);
  const sheet = emptySheet("Sheet1");
  fields.forEach(({ name }, column) =>
    addCell(sheet, 0, column, { type: "text", value: decode(Buffer.from(name, "latin1")) }),
  );
  records.forEach((record, index) =>
    fields.forEach((field, column) => {
      const stored = record.subarray(field.offset, field.offset + field.length);
      const cell = readValue(field.type, stored, decode);
      if (cell) addCell(sheet, index + 1, column, cell);
    }),
  );
  return sheet;
}

const deleted = 0x2a;
/** Of fields that hold no text, in bytes. */
const binaryLengths = new Map([
  ["I", 4],
  ["+", 4],
  ["Y", 8],
  ["T", 8],
]);
const mostRecords = 19_999; // below the headings

function readFields(header: Buffer): Field[] {
  const fields: Field[] = [];
  let offset = 1; // after the mark of deleted records
  for (let at = descriptor; at + descriptor <= header.length; at += descriptor) {
    if (header[at] === endOfHeader) return fields;
    const name = header.toString("latin1", at, at + 11).replace(/\0.*/s, "");
    const type = String.fromCharCode(header[at + 11]!);
    // Texts may be longer than one byte can tell; they have no decimal places.
    const length = type === "C" ? header.readUInt16LE(at + 16) : header[at + 16]!;
    if (type !== "0") fields.push({ name, type, offset, length }); // not what says which are empty
    offset += length;
  }
  if (header[header.length - 1] !== endOfHeader && fields.length === 0) failIncomplete("dBASE");
  return fields;
}

/** Texts are in UTF-8 where all of them can be, else in the code page that the header names. */
function textDecoder(mark: number, fields: readonly Field[], records: readonly Buffer[]) {
  const texts = fields.filter(({ type }) => type === "C");
  const isUnicode =
    fields.every(({ name }) => isUtf8(Buffer.from(name, "latin1"))) &&
    records.every((record) =>
      texts.every(({ offset, length }) => isUtf8(record.subarray(offset, offset + length))),
    );
  const codePage = isUnicode ? 65_001 : (codePages.get(mark) ?? 1252);
  return (text: Uint8Array) => decodeCodePage(codePage, text);
}

/** By the mark of its header, each row beginning with the code page. */
const codePages = new Map(
  `437 01 09 0b 0d 0f 11 15 18 19 1b
   850 02 0a 0e 10 12 14 16 1a 1d 25 37
   852 1f 22 23 40 64 87
   860 24 · 861 67 · 863 1c 6c · 865 08 17 66 · 866 26 65 · 737 6a 86 · 857 6b 88
   874 50 7c · 932 13 7b · 936 4d 7a · 949 4e 79 · 950 4f 78
   1250 c8 · 1251 c9 · 1252 03 57 58 59 · 1253 cb · 1254 ca · 1255 7d · 1256 7e · 1257 cc
   10000 04 · 10006 98 · 10007 96 · 10029 97`
    .split(/\n|·/)
    .flatMap((row) => {
      const [codePage, ...marks] = row.trim().split(" ");
      return marks.map((mark) => [parseInt(mark, 16), Number(codePage)] as const);
    }),
);

/** Nothing for an empty field, and for contents that lie in a file of their own. */
function readValue(
  type: string,
  stored: Buffer,
  decode: (text: Uint8Array) => string,
): GridCell | undefined {
  switch (type) {
    case "C":
    case "V": {
      const value = decode(stored).replace(/[\0 ]+$/, "");
      return value === "" ? undefined : { type: "text", value };
    }
    case "N":
    case "F": {
      const text = stored.toString("latin1").replaceAll("\0", "").trim();
      if (text === "" || text === ".") return undefined;
      const number = Number(text.replace(",", "."));
      return Number.isFinite(number)
        ? { type: "number", value: number }
        : { type: "text", value: text };
    }
    case "L": {
      const letter = stored.toString("latin1").trim().toUpperCase();
      if (!/^[YTNF]$/.test(letter)) return undefined;
      return { type: "boolean", value: letter === "Y" || letter === "T" };
    }
    case "D":
      return dateCell(stored.toString("latin1").trim());
    case "I":
    case "+":
      return { type: "number", value: stored.readInt32LE(0) };
    case "B":
      return stored.length === 8 ? { type: "number", value: stored.readDoubleLE(0) } : undefined;
    case "Y":
      return { type: "number", value: Number(stored.readBigInt64LE(0)) / 10_000 };
    case "T":
      return timeCell(stored.readInt32LE(0), stored.readInt32LE(4));
    default:
      return undefined;
  }
}

function dateCell(text: string): GridCell | undefined {
  if (!/[1-9]/.test(text)) return undefined; // blanks or zeros: no date
  try {
    const date = text.replace(/^(\d{4})(\d{2})(\d{2})$/, "$1-$2-$3");
    return { type: "number", value: strictWorksheetDate(date).serial, formatCode: "yyyy-mm-dd" };
  } catch {
    return { type: "text", value: text }; // before 1900, or no date at all
  }
}

const dayZero = 2_415_019; // as astronomers count days

function timeCell(day: number, milliseconds: number): GridCell | undefined {
  if (day === 0) return undefined;
  const value = day - dayZero + milliseconds / 86_400_000;
  return { type: "number", value, formatCode: "yyyy-mm-dd hh:mm:ss" };
}

// --- Writing ------------------------------------------------------------------

const longestName = 10;
const longestText = 254;
const longestNumber = 20;
const mostFields = 255;

type Column = { type: "C" | "N" | "L" | "D"; length: number; decimals: number; values: Buffer[] };

/** The first row has the headings. In windows-1252, as other programs expect it. */
export function writeDbf(sheet: GridSheet): Uint8Array {
  const { end } = usedRange(sheet.cells.keys());
  if (end.col >= mostFields) throw new Error("dBASE tables have up to 255 columns.");
  const names = headings(sheet, end.col);
  const columns = names.map((_, column) => writeColumn(sheet, column, end.row));

  const header = Buffer.alloc(descriptor * (columns.length + 1) + 1);
  const today = new Date();
  header.set([0x03, today.getFullYear() - 1900, today.getMonth() + 1, today.getDate()]);
  header.writeUInt32LE(end.row, 4);
  header.writeUInt16LE(header.length, 8);
  header.writeUInt16LE(1 + columns.reduce((sum, { length }) => sum + length, 0), 10);
  header[29] = westernWindows;
  columns.forEach(({ type, length, decimals }, index) => {
    const at = descriptor * (index + 1);
    header.set(names[index]!, at);
    header.write(type, at + 11, "latin1");
    header.set([length, decimals], at + 16);
  });
  header[header.length - 1] = endOfHeader;

  const pieces: Uint8Array[] = [header];
  for (let row = 0; row < end.row; row++)
    pieces.push(space, ...columns.map(({ values }) => values[row]!));
  return Buffer.concat([...pieces, Buffer.of(0x1a)]);
}

const space = Buffer.from(" ");

function headings(sheet: GridSheet, lastColumn: number): Uint8Array[] {
  const taken = new Set<string>();
  return Array.from({ length: lastColumn + 1 }, (_, column) => {
    const address = cellName(0, column);
    const text = String(sheet.cells.get(address)?.value ?? "").trim();
    const name = westernText(text);
    if (text === "") failOverCell(sheet.name, address, "needs a heading for dBASE.");
    if (!name || name.length > longestName)
      failOverCell(
        sheet.name,
        address,
        "is a heading of more than 10 Western characters, which dBASE can’t hold.",
      );
    if (taken.has(text.toUpperCase()))
      failOverCell(sheet.name, address, "repeats a heading, which dBASE can’t hold.");
    taken.add(text.toUpperCase());
    return name;
  });
}

function writeColumn(sheet: GridSheet, column: number, lastRow: number): Column {
  let type: Column["type"] | undefined;
  let decimals = 0;
  const texts: string[] = [];
  const cells = Array.from({ length: lastRow }, (_, at) =>
    sheet.cells.get(cellName(at + 1, column)),
  );
  const areDates = cells.every((cell) => !cell || cell.type === "blank" || isDate(cell));
  cells.forEach((cell, at) => {
    if (!cell || cell.type === "blank" || cell.value === "") return void texts.push("");
    const refuse = (reason: string) => failOverCell(sheet.name, cellName(at + 1, column), reason);
    const kind = cell.type === "number" && areDates ? "D" : kinds[cell.type];
    if (!kind) return refuse("is an error, which dBASE can’t hold.");
    if (type && type !== kind)
      refuse("differs in kind from the cells above it, which dBASE can’t hold.");
    type = kind;
    const text = fieldText(cell, kind);
    const most = kind === "N" ? longestNumber : longestText;
    if (text.length > most) refuse(`is too long for dBASE, which holds ${most} characters there.`);
    if (kind === "N") decimals = Math.max(decimals, text.split(".")[1]?.length ?? 0);
    texts.push(text);
  });
  const length = texts.reduce((longest, text) => Math.max(longest, text.length), 1);
  const values = texts.map((text, at) => {
    const bytes = westernText(type === "N" ? text.padStart(length) : text.padEnd(length));
    return (
      (bytes as Buffer | undefined) ??
      failOverCell(
        sheet.name,
        cellName(at + 1, column),
        "has characters that dBASE files can’t hold.",
      )
    );
  });
  return {
    type: type ?? "C",
    length,
    decimals: Math.min(decimals, Math.max(length - 2, 0)),
    values,
  };
}

const kinds = { text: "C", number: "N", boolean: "L", error: undefined, blank: undefined } as const;

function isDate({ type, value, formatCode }: GridCell): boolean {
  return (
    type === "number" &&
    Number.isInteger(value) &&
    value > 0 &&
    formatCode !== undefined &&
    isDateNumberFormat(formatFromCode(formatCode))
  );
}

function fieldText({ value }: GridCell, kind: Column["type"]): string {
  switch (kind) {
    case "C":
      return String(value);
    case "L":
      return value ? "T" : "F";
    case "N":
      return plainDecimal(value as number);
    case "D": {
      const { year, month, day } = dateParts2(value as number, false);
      return `${year}${String(month).padStart(2, "0")}${String(day).padStart(2, "0")}`;
    }
  }
}

/** The shortest digits that give the number back, without an exponent. */
function plainDecimal(number: number): string {
  const [digits = "", exponent] = String(number).split("e");
  if (exponent === undefined) return digits;
  const sign = digits.startsWith("-") ? "-" : "";
  const [whole = "", fraction = ""] = digits.replace("-", "").split(".");
  const places = Number(exponent);
  return places < 0
    ? `${sign}0.${"0".repeat(-places - 1)}${whole}${fraction}`
    : sign + whole + fraction.padEnd(places, "0");
}
