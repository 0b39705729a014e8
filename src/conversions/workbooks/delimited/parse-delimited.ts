// Reads comma- and tab-separated text strictly: what a quotation mark means is never guessed,
// since a wrong guess shifts columns without anybody noticing. Serves workbooks and mail merge.

import { officeTextDecoder } from "../../../core/office/office-text-decoder";
import { gridColumns } from "../../../core/model/cell-address";

export type Delimiter = "," | "\t" | ";";

const largestFile = 10 * 1024 * 1024;
const longestText = 4 * 1024 * 1024; // UTF-16 code units
const longestField = 100_000;
const mostFields = 20_000;

export function isDelimiter(text: unknown): text is Delimiter {
  return text === "," || text === "\t" || text === ";";
}

const controlCharacter = /[\0-\x08\x0b\x0c\x0e-\x1f]/;

/** Without its byte order mark. */
export function decodeDelimited(bytes: Uint8Array): string {
  if (bytes.length > largestFile) throw new Error("Text data exceeds 10 MiB.");
  const text = decodeUnicode(bytes);
  if (controlCharacter.test(text)) throw new Error("This file is not supported text data.");
  return text;
}

function decodeUnicode(bytes: Uint8Array): string {
  const [first, second] = bytes;
  const isLittleEndian = first === 0xff && second === 0xfe;
  const isBigEndian = first === 0xfe && second === 0xff;
  const label = isLittleEndian ? "utf-16le" : isBigEndian ? "utf-16be" : "utf-8";
  try {
    return officeTextDecoder(label).decode(bytes);
  } catch {
    throw new Error("Use UTF-8 or BOM-marked Unicode text.");
  }
}

const longestLine = 10_000; // that is looked at

/** What the first line has most of. The commas in 1,5 don't count, and no sign that a blank follows. */
export function usedDelimiter(text: string): Delimiter {
  const [line] = /^(?:"[^"]*"|[^"\r\n]+)*/.exec(text.slice(0, longestLine))!;
  const signs = line.replace(/"[^"]*"|(?<=\d),(?=\d)|[,;] /g, "");
  const count = (delimiter: Delimiter) => signs.split(delimiter).length;
  const delimiters: readonly Delimiter[] = [",", ";", "\t"];
  return delimiters.reduce((most, other) => (count(other) > count(most) ? other : most));
}

const plainFields: Record<Delimiter, RegExp> = {
  ",": /[^,\r\n]*/y,
  "\t": /[^\t\r\n]*/y,
  ";": /[^;\r\n]*/y,
};

/**
 * The fields of each row. Rows may differ in length; there is always at least one. Without a
 * delimiter, the text tells which it uses.
 */
export function parseDelimited(text: string, delimiter = usedDelimiter(text)): string[][] {
  if (!isDelimiter(delimiter)) throw new Error("Choose comma, tab or semicolon.");
  if (/\p{Surrogate}/u.test(text)) throw new Error("Text data contains invalid Unicode.");
  if (text.length > longestText) throw new Error("Text data exceeds the editing limit.");

  const rows: string[][] = [];
  let row: string[] = [];
  let fields = 0;
  let at = 0;
  // The last line break ends the last row and begins no other.
  while (at < text.length || row.length > 0) {
    const { field, end } =
      text[at] === '"' ? quotedField(text, at) : plainField(text, at, delimiter);
    fields += 1;
    if (field.length > longestField || fields > mostFields || row.length === gridColumns)
      throw new Error("Import up to 20,000 cells, with up to 100,000 characters per cell.");
    row.push(field);
    at = end + 1;
    if (text[end] === delimiter) continue;
    if (end < text.length && !/[\r\n]/.test(text[end]!))
      throw new Error("Unexpected text after a quoted CSV field. The original file is unchanged.");
    if (text.startsWith("\r\n", end)) at += 1;
    rows.push(row);
    row = [];
  }
  return rows.length > 0 ? rows : [[""]];
}

/** `end` is the place after the field. */
type Field = { field: string; end: number };

function plainField(text: string, at: number, delimiter: Delimiter): Field {
  const plain = plainFields[delimiter];
  plain.lastIndex = at;
  const [field] = plain.exec(text)!;
  if (field.includes('"')) throw new Error("Quotation marks must enclose the entire field.");
  return { field, end: at + field.length };
}

function quotedField(text: string, at: number): Field {
  let end = text.indexOf('"', at + 1);
  while (end >= 0 && text[end + 1] === '"') end = text.indexOf('"', end + 2);
  if (end < 0) throw new Error("A quoted field is not closed. The original file is unchanged.");
  return { field: text.slice(at + 1, end).replaceAll('""', '"'), end: end + 1 };
}
